/** How the person's yes to a job goes. One at a time; each job keeps what went wrong with it. */
export type JobApproval = { pending: readonly number[]; errors: Readonly<Record<string, string>> } & (
  | { status: 'ready' }
  | { status: 'approving'; id: string }
)

export type JobApprovalEvent =
  | { type: 'start'; id: string; attempt: number }
  | { type: 'error'; id: string; message: string }
  | { type: 'finish'; attempt: number }

export const noJobApproval: JobApproval = { status: 'ready', pending: [], errors: {} }

export function jobApprovalReducer(state: JobApproval, event: JobApprovalEvent): JobApproval {
  const { pending, errors } = state
  switch (event.type) {
    case 'start':
      return {
        status: 'approving',
        id: event.id,
        pending: [...pending, event.attempt],
        errors: { ...errors, [event.id]: '' },
      }
    case 'error':
      return { ...state, errors: { ...errors, [event.id]: event.message } }
    case 'finish':
      return pending.includes(event.attempt)
        ? { status: 'ready', pending: pending.filter(attempt => attempt !== event.attempt), errors }
        : state
  }
}
