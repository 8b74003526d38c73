/** Hiring in two steps: a description becomes a drafted contract, which the person edits and signs. */
import { createStore } from 'zustand/vanilla'
import { listOf, textOf } from '../../../lib/base/json/fields'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import type { CreateProjectMemberResult, MemberDraftResult, ProjectMemberContract } from '../../../types'
import { plainErrorText, saveErrorText } from '../../ui/plainErrorText'
import { CONTRACT_FIELDS, emptyContract, firstMissing } from './contract'

const NOT_DRAFTED = 'Could not draft a teammate. Try again.'
const NOT_CREATED = 'Could not create the teammate. Try again.'

export interface HireHost {
  onDraftTeammate(description: string): Promise<MemberDraftResult>
  /** Forms the slug from the name. */
  onCreateTeammate(contract: ProjectMemberContract): Promise<CreateProjectMemberResult>
  onTeammateCreated(): void
}

export interface HireState {
  kind: 'describe' | 'review'
  request: 'idle' | 'working'
  error: string
  description: string
  form: ProjectMemberContract
  catalog: NonNullable<MemberDraftResult['catalog']>
}

export function createHireSteps({ onDraftTeammate, onCreateTeammate, onTeammateCreated }: HireHost) {
  const state = createStore<HireState>(() => ({
    kind: 'describe',
    request: 'idle',
    error: '',
    description: '',
    form: emptyContract,
    catalog: { skills: [], apps: [] },
  }))
  let latest = 0

  /** A newer press drops the older answer. */
  async function attempt(work: () => Promise<Partial<HireState>>): Promise<void> {
    const number = ++latest
    state.setState({ request: 'working', error: '' })
    const change = await work()
    if (number === latest) state.setState({ ...change, request: 'idle' })
  }

  async function drafted(description: string): Promise<Partial<HireState>> {
    const { ok, draft, catalog, error } = await onDraftTeammate(description)
    if (!ok || !draft) return { error: error || NOT_DRAFTED }
    const texts = Object.fromEntries(CONTRACT_FIELDS.map(({ field }) => [field, textOf(draft[field])]))
    const form = { ...emptyContract, ...texts, skills: listOf(draft.skills), apps: listOf(draft.apps) }
    return { kind: 'review', form, catalog: { skills: [], apps: [], ...catalog } }
  }

  async function created(form: ProjectMemberContract): Promise<Partial<HireState>> {
    const { ok, error } = await onCreateTeammate(form)
    if (!ok) return { error: refusalText(error) }
    onTeammateCreated()
    return {}
  }

  return {
    state,
    back: () => state.setState({ kind: 'describe', error: '' }),
    edit: (change: Partial<ProjectMemberContract>) =>
      state.setState(({ form }) => ({ form: { ...form, ...change } })),

    async draftTeammate(): Promise<void> {
      const description = state.getState().description.trim()
      if (description)
        await attempt(() =>
          drafted(description).catch(error => ({ error: plainErrorText(error, NOT_DRAFTED) })),
        )
    },

    async createTeammate(): Promise<void> {
      const { form } = state.getState()
      if (!firstMissing(form))
        await attempt(() => created(form).catch(error => ({ error: saveErrorText(error, NOT_CREATED) })))
    },
  }
}

/** Refusals such as "member ada already exists" are plain, but begin in lower case. */
export const refusalText = (error = ''): string => saveErrorText(capitalizeLabel(error), NOT_CREATED)
