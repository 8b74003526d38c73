/**
 * What an engine may press in the application's own apps without asking: only navigation. Any other press may answer,
 * approve or start something, however harmless its label, so the person is asked.
 */
import type { PaneControl, PaneResult } from '../../../types'
import { agentClickBlock } from '../../browser/agent/clickGate'
import type { EngineAct } from '../../security/engineQuestions'

export function movesAbout(control: PaneControl): boolean {
  const { tag, role, isField, isSubmit, searchForm } = control
  const leadsOn = role === 'tab' || (tag === 'a' && !role) || isField || (isSubmit && searchForm)
  return leadsOn && !agentClickBlock(control)
}

export const pressQuestion = ({ control, app, around }: PaneResult): EngineAct => ({
  question: `Press “${control?.label}” in ${app || 'Apps'}?`,
  words: around,
})
