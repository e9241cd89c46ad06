import type { HostContext, Session } from '../../contract.ts'
import type { Running } from './run.ts'

export type Job = { id: string; purpose: string; running: Running }

const jobs = new WeakMap<Session, Job[]>()

export const jobsOf = (session: Session): readonly Job[] => jobs.get(session) ?? []

/** Keeps a command that goes on behind the conversation. It ends with the context that started it. */
export function keepJob(ctx: HostContext, session: Session, purpose: string, running: Running): Job {
  const list = jobs.get(session) ?? []
  const job = { id: `job-${list.length + 1}`, purpose, running }
  jobs.set(session, [...list, job])
  const release = ctx.effect(
    () => async () => {
      running.stop()
      await running.ended
    },
    'background command',
  )
  void running.ended.then(release)
  return job
}
