/** The block with which an agent reports in a chat how far a task has come. */
import { finiteNumber } from '../../../lib/base/json/fields'

const MARKER = 'TASK_STAGE_UPDATE'
const STAGES = ['capture', 'plan', 'do', 'validate'] as const

export interface TaskStageUpdate {
  stage: (typeof STAGES)[number]
  /** From 0 to 1. */
  confidence: number | null
  summary: string
  owner: string
  goal: string
  exit: string
  proofNeeded: string
  firstMove: string
  nextButton: string
  blocker?: string
  artifact?: string
}

export const STAGE_UPDATE_REQUEST = `End your reply with a line ${MARKER}, and below it one "key: value" line each for stage (${STAGES.join(', ')}), confidence (0 to 1), summary, owner, goal, exit, proof_needed, first_move and, if there is one, blocker.`

/** Engines like to list the fields, and to stress the keys. */
const FIELD = /^(?:(?:[-*+>]|\d+[.)])\s+)*["*`_]*([a-z]+(?:[ _][a-z]+)*)["*`_]*\s*:(?:\*+|[`_]+)?\s*(\S.*)$/i

export function parseTaskStageUpdate(text: string): TaskStageUpdate | null {
  const start = text.lastIndexOf(MARKER)
  if (start < 0) return null

  const fields = new Map<string, string>()
  for (const line of text.slice(start).split(/\r?\n/).slice(1)) {
    if (!line.trim() && fields.size > 0) break
    const [, key, value] = FIELD.exec(line.trim()) ?? []
    if (key && value)
      fields.set(key.toLowerCase().replaceAll(' ', '_'), value.replace(/^(["'`]|\*+)(.*)\1,?$/, '$2').trim())
  }

  const field = (key: string) => fields.get(key) ?? ''
  // "Do (in progress)"
  const stage = STAGES.find(known => known === /[a-z]+/.exec(field('stage').toLowerCase())?.[0])
  if (!stage) return null
  const [, percent] = /^(\d+) ?%$/.exec(field('confidence')) ?? []
  const confidence = percent ? Number(percent) / 100 : finiteNumber(fields.get('confidence'))
  return {
    stage,
    confidence: confidence === null ? null : Math.min(1, Math.max(0, confidence)),
    summary: field('summary'),
    owner: field('owner'),
    goal: field('goal'),
    exit: field('exit'),
    proofNeeded: field('proof_needed') || field('proof'),
    firstMove: field('first_move') || field('first'),
    nextButton: field('next_button'),
    ...(field('blocker') && { blocker: field('blocker') }),
    ...(field('artifact') && { artifact: field('artifact') }),
  }
}
