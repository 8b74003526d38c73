import type { ChecklistPlan } from '../../helpers'

export const countOf = (things: readonly unknown[], word: string): string =>
  `${things.length} ${word}${things.length === 1 ? '' : 's'}`

export const stepsOf = ({ phases }: ChecklistPlan) => phases.flatMap(({ steps }) => steps)
