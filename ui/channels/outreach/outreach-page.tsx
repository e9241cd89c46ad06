/*
 * Chooses the page by kind: plans get the auto-reach page, and the other kind gets the mass-send
 * page, which alone receives the editor callback.
 */
import type { OutreachKind } from '#common/channels/outreach.ts'
import { AutoReachPage } from './auto-reach-page.tsx'
import { MassSendPage } from './mass-send-page.tsx'
import './outreach.css'

type OutreachPageProps = {
  kind: OutreachKind
  /** The task editor hides the console's navigation. */
  onEditorChange(open: boolean): void
}

export const OutreachPage = ({ kind, onEditorChange }: OutreachPageProps) =>
  kind === 'auto_reach' ? <AutoReachPage /> : <MassSendPage onEditorChange={onEditorChange} />
