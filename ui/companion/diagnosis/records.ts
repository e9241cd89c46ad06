import type { DiagnosisPlatform, DiagnosisSnapshot } from '#common/companion/state.ts'
import type { MirroredStorage } from '#ui/kit/storage/mirrored-storage.ts'
import { type Analysis, analysisKey } from '../mentor-client/analysis.ts'
import { keepRecord } from '../mentor-client/ask-once.ts'

export type Capture = { key: string; body: { platform: DiagnosisPlatform; account: string; cursor: string } }

/** What one account has asked for and not received yet, and what it has ticked off; all of it survives a kill. */
export function createDiagnosisRecords(open: () => MirroredStorage, ownerId: string) {
  const captureKey = `ip-diagnosis-pending:${ownerId}`
  const analysisPointer = `ip-diagnosis-analysis:${ownerId}`
  const donePrefix = `ip-action:${ownerId}:`
  const stored = (key: string): unknown => JSON.parse(open().get(key) ?? 'null')

  return {
    async read() {
      const storage = open()
      await storage.ready
      return {
        capture: stored(captureKey) as Capture | null,
        analysis: stored(analysisPointer) as Analysis | null,
        done: storage.keys().filter(key => key.startsWith(donePrefix) && storage.get(key) === 'true'),
      }
    },
    keepCapture: (capture: Capture) => keepRecord(open(), captureKey, capture),
    dropCapture: () => open().remove(captureKey),
    keepAnalysis: (analysis: Analysis) => keepRecord(open(), analysisPointer, analysis),
    dropAnalysis: () => open().remove(analysisPointer),
    /** Forgets the mentor's answer, too. */
    async giveUpAnalysis(analysis: Analysis) {
      await open().remove(analysisPointer)
      await open().remove(analysisKey(ownerId, analysis))
    },
    /** Names an action item of a diagnosis. */
    doneKey: ({ id }: DiagnosisSnapshot, index: number) => `${donePrefix}${id}:${index}`,
    keepDone: (key: string, isDone: boolean) => open().set(key, String(isDone)),
  }
}
