import { useEffect, useState } from 'react'
import { callCloud } from '#ui/creation/cloud/call-cloud.ts'

/** Whether the cloud can animate photos now. */
export type ImageService = {
  /** Undefined until the cloud has answered. */
  enabled?: boolean
  /** Empty unless `enabled`. */
  resolutions: readonly string[]
  /** Why the service is off. */
  message: string
}

const asking: ImageService = { resolutions: [], message: '' }

export const notOffered = (resolution: string) => `${resolution} 尚未配置可灵接口与额度价格`

async function askService(): Promise<ImageService> {
  try {
    const answer = await callCloud('GET', '/v1/avatar/image/capabilities')
    if (answer.enabled) return { enabled: true, resolutions: answer.resolutions ?? [], message: '' }
    return { enabled: false, resolutions: [], message: answer.message || '图片数字人服务尚未就绪，请联系管理员。' }
  } catch {
    return { enabled: false, resolutions: [], message: '图片数字人服务状态获取失败，请重新检查。' }
  }
}

/** Reads the service's state while `wanted`, and again on `checkAgain`. */
export function useImageService(wanted: boolean) {
  const [service, setService] = useState(asking)
  const [round, setRound] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each round reads the state again
  useEffect(() => {
    if (!wanted) return
    let waits = true
    setService(asking)
    void askService().then(answer => waits && setService(answer))
    return () => {
      waits = false
    }
  }, [wanted, round])
  return { service, checkAgain: () => setRound(now => now + 1) }
}
