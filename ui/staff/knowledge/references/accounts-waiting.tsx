import { FailedFace, LoadingFace } from '#ui/kit/parts/index.ts'

type AccountsWaitingProps = {
  waiting: string
  read: { error: Error | null; isFetching: boolean; refetch(): unknown }
}

/** In place of what needs the accounts, until they are there. */
export const AccountsWaiting = ({ waiting, read: { error, isFetching, refetch } }: AccountsWaitingProps) =>
  error && !isFetching ? (
    <FailedFace title="暂时无法读取账号" text={error.message} onRetry={() => void refetch()} />
  ) : (
    <LoadingFace label={waiting} />
  )
