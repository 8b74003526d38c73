/** What the person has told of themselves in their first minutes. Kept in the window's storage. */
import { numberOf, recordOf, trimmedTextOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import { capitalizeLabel } from '../../lib/base/text/capitalizeLabel'
import type { windowStorage } from '../windowStorage'

export type PageStorage = Pick<typeof windowStorage, 'read' | 'write'>

const KEY = 'tarquen:first-run-onboarding:v1'
const MODES = ['builder', 'operator', 'thinking', 'quiet'] as const

/** Stands for the name of a person who gave none. */
export const NO_NAME = 'there'

export interface OnboardingProfile {
  name: string
  focus: string
  mode: (typeof MODES)[number]
  createdAt: number
  updatedAt: number
  completedAt?: number
}

export function normalizeOnboardingProfile(value: unknown, fallbackName = ''): OnboardingProfile {
  const { name, focus, mode, createdAt, completedAt } = recordOf(value)
  return {
    name: cleanOnboardingText(name) || cleanOnboardingText(fallbackName) || NO_NAME,
    focus: cleanOnboardingText(focus),
    mode: MODES.find(known => known === mode) ?? 'thinking',
    createdAt: numberOf(createdAt) ?? Date.now(),
    updatedAt: Date.now(),
    ...(!!completedAt && { completedAt: Number(completedAt) }),
  }
}

export const readOnboardingProfile = (storage: PageStorage, fallbackName = ''): OnboardingProfile =>
  normalizeOnboardingProfile(jsonOf(storage.read(KEY) ?? ''), fallbackName)

export const writeOnboardingProfile = (storage: PageStorage, profile: Partial<OnboardingProfile>): void =>
  storage.write(KEY, JSON.stringify(profile))

export function completeOnboardingProfile(storage: PageStorage, name = ''): void {
  const now = Date.now()
  writeOnboardingProfile(storage, {
    name: cleanOnboardingText(name),
    focus: '',
    createdAt: now,
    updatedAt: now,
    completedAt: now,
  })
}

export function onboardingFirstName(name: string | undefined, email = ''): string {
  const [first] = cleanOnboardingText(name).split(' ')
  const pieces = email
    .split('@')[0]!
    .split(/[._-]+/)
    .filter(Boolean)
  return first || pieces.map(capitalizeLabel).join(' ')
}

export const cleanOnboardingText = (value: unknown): string => trimmedTextOf(value).replace(/\s+/g, ' ')

export const isNamed = (name: string): boolean => name !== '' && name !== NO_NAME
