/** What the cloud engine must get right on this desktop: six prompts, put to every tier. */
import { NUVRO2_DESKTOP_MODELS } from '../tiers'

export const NUVRO2_DESKTOP_PROMPTS = [
  { slug: 'casual_hello', title: 'Casual Hello', kind: 'casual', prompt: 'hello' },
  { slug: 'casual_hey', title: 'Casual Hey', kind: 'casual', prompt: 'hey' },
  { slug: 'casual_whats_up', title: 'Casual Whats Up', kind: 'casual', prompt: 'whats up' },
  { slug: 'casual_how_are_you', title: 'Casual How Are You', kind: 'casual', prompt: 'how are you' },
  { slug: 'inventory', title: 'Inventory', kind: 'inventory', prompt: 'what files do we have?' },
  { slug: 'capability', title: 'Capability', kind: 'capability', prompt: 'what do you have access to?' },
] as const

export const nuvro2DesktopContractCases = () =>
  NUVRO2_DESKTOP_MODELS.flatMap(tier =>
    NUVRO2_DESKTOP_PROMPTS.map(({ slug, title, kind, prompt }) => {
      const id = `t_nuvro2_ui_${tier.slug}_${slug}`
      return {
        id,
        threadId: id,
        title: `Nuvro2 UI ${tier.label} ${title}`,
        model: tier.model,
        backend: tier.backend,
        kind,
        prompt,
        /** What a chat that was prepared for the case shows. */
        ready: `ready for ${tier.slug} ${title.toLowerCase()} smoke`,
      }
    }),
  )

export function nuvro2DesktopPromptsByKind() {
  const promptsOf = (wanted: string) =>
    NUVRO2_DESKTOP_PROMPTS.filter(({ kind }) => kind === wanted).map(({ prompt }) => prompt)
  return {
    casual: promptsOf('casual'),
    inventory: promptsOf('inventory'),
    capability: promptsOf('capability'),
  }
}

export const nuvro2DesktopModels = () => NUVRO2_DESKTOP_MODELS.map(({ model }) => model)
