/** What the live screens have in common. Nothing of a seed is shown as the person's data: its list is a labelled sample. */
import type { AppBlock, AppBlockOf, AppExperience } from '../../../types'

export type Seed = AppExperience | null

export const note = (text: string, tone: AppBlockOf<'note'>['tone'] = 'default'): AppBlock => ({
  type: 'note',
  text,
  tone,
})

/** The prompts by the labels of their buttons. */
export const commands = (title: string, prompts: Record<string, string>): AppBlock => ({
  type: 'actions',
  title,
  actions: Object.entries(prompts).map(([label, prompt]) => ({ label, prompt })),
})

export const seedBlock = (seed: Seed, kind: 'list' | 'agents'): AppBlock | undefined =>
  seed?.entry.find(({ type }) => type === kind)

export function labelledSample(seed: Seed, label: string): AppBlock[] {
  const list = seedBlock(seed, 'list')
  return list ? [note(label), list] : []
}
