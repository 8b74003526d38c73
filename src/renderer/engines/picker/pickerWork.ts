/** The changes that a picker has asked for and that aren't through yet. Several may be under way. */
export interface PickerWork {
  kind: 'idle' | 'working' | 'failed' | 'workingFailed'
  pending: readonly number[]
  /** Why the last failed change failed. */
  message?: string
}

export type PickerWorkEvent =
  { type: 'start' | 'finish'; id: number } | { type: 'fail'; id: number; message: string }

export const noWork: PickerWork = { kind: 'idle', pending: [] }

export function pickerWork(work: PickerWork, event: PickerWorkEvent): PickerWork {
  const { kind, pending, message } = work
  if (event.type === 'start') return { kind: 'working', pending: [...pending, event.id] }
  if (!pending.includes(event.id)) return work
  if (event.type === 'fail') {
    const isWorking = kind === 'working' || kind === 'workingFailed'
    return { kind: isWorking ? 'workingFailed' : 'failed', pending, message: event.message }
  }
  const left = pending.filter(id => id !== event.id)
  const hasFailed = kind === 'failed' || kind === 'workingFailed'
  return hasFailed ? { kind: 'failed', pending: left, message } : { kind: 'idle', pending: left }
}
