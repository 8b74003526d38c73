import type { ChecklistPlan } from '../../helpers'

export const stepsOf = ({ phases }: ChecklistPlan) => phases.flatMap(({ steps }) => steps)
