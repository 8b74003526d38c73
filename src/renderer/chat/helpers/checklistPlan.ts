/** Reads the plan that an assistant has written as a Markdown checklist. */
export interface ChecklistPlan {
  title: string
  summary: string[]
  phases: PlanPhase[]
}

export interface PlanPhase {
  title: string
  steps: { text: string; done: boolean }[]
}

const HAS_CHECKBOX = /^[ \t]*(?:[-*+]|\d+[.)])[ \t]+\[[ x]\]/im
const HEADING = /^#{1,6}\s+(.+)$/
const ITEM = /^\s*(?:[-*+]|\d+[.)])\s+(?:\[([ x])\]\s+)?(\S.*)$/i
const PHASE_HEADING = /^(?:phase|step|stage|part|milestone|\d)/i
const SUMMARY_HEADING = /^(?:summary|overview)$/i

export function parseChecklistPlan(text: string): ChecklistPlan | undefined {
  if (!HAS_CHECKBOX.test(text)) return undefined
  let title = ''
  let isSummary = false
  const summary: string[] = []
  const phases: PlanPhase[] = []

  for (const line of text.split('\n').map(line => line.trimEnd())) {
    const heading = HEADING.exec(line)?.[1]
      ?.replace(/[:：]$/, '')
      .trim()
    const [, box, item] = ITEM.exec(line) ?? []
    if (heading) {
      isSummary = SUMMARY_HEADING.test(heading)
      if (isSummary) continue
      if (title || PHASE_HEADING.test(heading)) phases.push({ title: heading, steps: [] })
      else title = heading
    } else if (item && isSummary) summary.push(item)
    else if (item) {
      if (phases.length === 0) phases.push({ title: 'Steps', steps: [] })
      phases.at(-1)!.steps.push({ text: item, done: box?.toLowerCase() === 'x' })
    }
  }

  const planned = phases.filter(({ steps }) => steps.length > 0)
  if (planned.flatMap(({ steps }) => steps).length < 2) return undefined
  return { title: title || 'Plan', summary, phases: planned }
}
