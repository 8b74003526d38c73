/** How the person wants tasks to be run. It is kept for next time. */
import { createStore } from 'zustand/vanilla'
import { recordOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { onWrittenElsewhere, windowStorage } from '../../windowStorage'

const KEY = 'tarquen:task-policy:v1'

/** The first choices are the defaults. */
export const POLICY_CHOICES = {
  driver: ['Nuvro', 'Codex', 'Claude'],
  reviewer: ['No reviewer', 'Codex review', 'Council'],
  timebox: ['15 min', '1 hour', 'No limit'],
  automation: ['manual', 'auto', 'turbo'],
} as const

export type ExecutionPolicy = {
  [Name in keyof typeof POLICY_CHOICES]: (typeof POLICY_CHOICES)[Name][number]
} & {
  /** Tasks that agents have certified are accepted without asking. */
  autoApprove: boolean
}

export function createPolicy(storage: Pick<typeof windowStorage, 'read' | 'write'> = windowStorage) {
  const policy = createStore(() => readPolicy(storage))
  policy.subscribe(choices => {
    const text = JSON.stringify(choices)
    // Don't write back what another window has written: by now it may have written something newer.
    if (text !== storage.read(KEY)) storage.write(KEY, text)
  })
  // What was switched off in one window must not go on in another, nor come back with its next change.
  onWrittenElsewhere(KEY, () => policy.setState(readPolicy(storage)))
  return policy
}

function readPolicy(storage: Pick<typeof windowStorage, 'read'>): ExecutionPolicy {
  const kept = recordOf(jsonOf(storage.read(KEY) ?? ''))
  const chosen = <Choice>(choices: readonly Choice[], name: string) =>
    choices.find(choice => choice === kept[name]) ?? choices[0]!
  return {
    driver: chosen(POLICY_CHOICES.driver, 'driver'),
    reviewer: chosen(POLICY_CHOICES.reviewer, 'reviewer'),
    timebox: chosen(POLICY_CHOICES.timebox, 'timebox'),
    automation: chosen(POLICY_CHOICES.automation, 'automation'),
    autoApprove: kept.autoApprove === true,
  }
}
