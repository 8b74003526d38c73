/** Opens the chat behind something on the hub. */
import type { TeamHubModel, TeamHubRun } from '../../../lib/teamHub/model'
import type { DeskThreads } from '../../chat/desks/deskThreads'
import type { Chats } from '../../chat/model'
import { featureDeskKey } from '../../chat/model/deskKey'
import type { Navigation } from '../../frame/navigation/navigation'
import { parseActorId } from './actorId'
import { buildTeamBriefingMessage } from './briefing'
import { actorLabel, taskIdOf } from './hubModel'
import { CHAT_RUN } from './runActions'

export interface SelectionNeeds {
  model: TeamHubModel
  navigation: Navigation
  chats: Pick<Chats, 'editMessages' | 'ensureThread' | 'newThread'>
  desks: Pick<DeskThreads, 'openMemberDeskThread' | 'ensureTaskThread'>
}

export async function openHubSelection(ids: readonly string[], needs: SelectionNeeds): Promise<void> {
  const { model, navigation, chats } = needs
  const { place } = navigation.state.getState()
  const chat = ids.map(id => CHAT_RUN.exec(id)?.[2]).find(Boolean)
  if (chat && place.projectId) return navigation.go({ mainView: 'chat', threadId: chat })

  const run = model.runs.find(({ id }) => ids.includes(id))
  if (!run) return
  const { projectId } = run
  const packet = model.goalPackets.find(({ runIds }) => runIds.includes(run.id))
  const seed = packet && buildTeamBriefingMessage(packet, actorLabel(model, packet.ownerActorId))
  const threadId = await roomOf(run, ids, needs)
  if (!threadId) return void chats.newThread(projectId, undefined, seed && [seed])
  // If another window holds the room, this fails.
  if (seed)
    await chats
      .editMessages(projectId, threadId, said => (said.at(-1)?.text === seed.text ? said : [...said, seed]))
      .catch(() => {})
  if (navigation.state.getState().place === place) navigation.go({ mainView: 'chat', projectId, threadId })
}

async function roomOf(run: TeamHubRun, ids: readonly string[], { chats, desks }: SelectionNeeds) {
  const { kind, projectId, slug } = parseActorId(run.actorId)
  if (kind === 'member' && slug) return desks.openMemberDeskThread(projectId, slug, { title: run.actorLabel })
  if (kind === 'feature' && slug) {
    const deskKey = featureDeskKey(projectId, slug)
    await chats.ensureThread(projectId, deskKey, {
      title: `Working on ${slug}`,
      context: { feature: slug, deskKey },
    })
    return deskKey
  }
  // `ids`: a row's other runs.
  const taskId = taskIdOf([run.id, ...ids])
  return taskId && (await desks.ensureTaskThread(run.projectId, { taskId, taskTitle: run.title }))?.threadId
}
