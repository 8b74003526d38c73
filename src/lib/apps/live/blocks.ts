/**
 * Shared parts of the live screens. A seed's example data is never shown as the person's: its list is labelled as a
 * sample.
 */
import type { AppBlock, AppBlockOf, AppExperience } from '../../../types'

export type Seed = AppExperience | null

export const note = (text: string, tone: AppBlockOf<'note'>['tone'] = 'default'): AppBlock => ({
  type: 'note',
  text,
  tone,
})

/** `prompts` maps each button's label to its prompt. */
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
