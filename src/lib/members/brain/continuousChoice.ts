/** A member who keeps working does so with the engine and model of its chat, which is where the person picks them. */
import type { MemberBrainConfig, Project, Thread } from '../../../types'
import { MODEL_FIELDS } from '../../chat/engineModels'
import { DEFAULT_GROK_MODEL } from '../../engines/grok/grokProgram'
import { projectForMemberRoot } from '../../projects/projectForMemberRoot'
import type { ThreadStore } from '../../threads/threadStore'
import type { DeskNeighbours } from '../desk/neighbours'
import { memberDeskThreadId } from '../deskKey'
import { memberConversationForWork } from '../memberConversation'
import type { MemberBrains } from './memberBrains'
import { type ContinuousChoice, continuousEngineChoice, normalizeMemberEngine } from './memberEngines'

const UNASSIGNED: ContinuousChoice = { ok: true, engine: null, agent: null, model: null }

export interface ContinuousChoiceNeeds {
  readProjectsAsync: () => Promise<Project[]>
  threads: Pick<ThreadStore, 'listThreadsAsync' | 'readThreadAsync'>
  brains: Pick<MemberBrains, 'storedChoice' | 'savedChoice'>
  loops: DeskNeighbours['loops']
}

export function createContinuousChoice({ readProjectsAsync, threads, brains, loops }: ContinuousChoiceNeeds) {
  async function memberContinuousChoice(
    root: string,
    slug: string,
    alwaysOn = false,
  ): Promise<ContinuousChoice> {
    const chat = await workingChat(root, slug)
    const choice = chat
      ? { engine: chat.backend, model: modelOf(chat) }
      : ((await (alwaysOn ? brains.storedChoice(root, slug) : brains.savedChoice(root, slug))) ?? {
          engine: '',
        })
    return alwaysOn && !choice.engine ? UNASSIGNED : continuousEngineChoice(choice)
  }

  /** What the member's chat shows as its engine. Null without a chat, or when it names none or can't be read. */
  async function memberChatChoice(root: string, slug: string): Promise<MemberBrainConfig | null> {
    const chat = await workingChat(root, slug).catch(() => null)
    const engine = normalizeMemberEngine(chat?.backend)
    return chat && engine && { engine, model: modelOf(chat) }
  }

  /** Several listed projects may have this folder. */
  async function workingChat(root: string, slug: string): Promise<Thread | null> {
    for (const project of await readProjectsAsync()) {
      if (!(await projectForMemberRoot([project], root))) continue
      const listed = await threads.listThreadsAsync(project.id)
      const found = memberConversationForWork(listed, slug, memberDeskThreadId(project.id, slug))
      if (!found) continue
      const chat = await threads.readThreadAsync(project.id, found.id, { strict: true })
      if (!chat)
        throw new Error('Could not read the saved teammate engine. Open their chat and choose an engine.')
      return chat
    }
    return null
  }

  /** The member's background agent can't look into the chat, and the person may quit right after choosing. */
  async function refreshSavedMemberChoice(root: string, slug: string): Promise<void> {
    if ((await loops.readProjectMemberLoopsState(root)).members[slug]?.on !== true) return
    await loops.updateProjectMemberLoopsState(root, async state => {
      const member = state.members[slug]
      if (member?.on !== true) return state
      const continuousChoice = await memberContinuousChoice(root, slug, true)
      return { ...state, members: { ...state.members, [slug]: { ...member, continuousChoice } } }
    })
  }

  return { memberContinuousChoice, memberChatChoice, refreshSavedMemberChoice }
}

function modelOf(chat: Thread): string | undefined {
  const engine = chat.backend?.replace(/-acp$/, '')
  const field = MODEL_FIELDS.find(name => name === `${engine}Model`)
  return engine === 'grok' ? DEFAULT_GROK_MODEL : field && chat[field]
}
