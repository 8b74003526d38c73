/** Zero Dizevudi in one window. It outlives the screen, so a conversation waits while the person looks elsewhere. */
import { messageOf } from '../../../../lib/base/errors'
import { perWindow, useWorkbench } from '../../../frame'
import type { Conversation } from '../dialogue/conversations'
import { createDialogue, DialogueCancelled, type DialogueSession } from '../dialogue/dialogue'
import { newCampaignConversation } from '../dialogue/newCampaign'
import { GUIDE } from '../dialogue/statusLine'
import { createCampaigns } from './campaigns'

export type Lab = ReturnType<typeof labOf>

export const useLab = (): Lab => labOf(useWorkbench())

const labOf = perWindow(({ bridge, projects, navigation }) => {
  const campaigns = createCampaigns(bridge)
  const dialogue = createDialogue(async (op, fields) => {
    const answer = await campaigns.request(op, fields)
    // Updates the board first, so that it already shows the change when the next line is said.
    if (['run', 'control', 'judge', 'set-world-lab'].includes(op)) await campaigns.readView()
    // Even if the conversation was left meanwhile.
    if (op === 'start') await campaigns.readList()
    return answer
  })

  async function hold(conversation: (session: DialogueSession) => Promise<void>): Promise<void> {
    const session = dialogue.session()
    try {
      await conversation(session)
    } catch (error) {
      // A cancelled conversation hasn't failed, and can't say anything more.
      if (!(error instanceof DialogueCancelled))
        await session.say(GUIDE, messageOf(error), true).catch(() => {})
    }
    session.end()
  }

  return {
    campaigns,
    dialogue,

    select(id: string): void {
      if (id !== campaigns.state.getState().selectedId) dialogue.cancel()
      void campaigns.select(id)
    },

    converse(conversation: Conversation): void {
      const { view } = campaigns.state.getState().display
      if (view) void hold(session => conversation(session, view.campaign))
    },

    newCampaign(): void {
      const { projectId } = navigation.state.getState().place
      const folders = (projects.state.getState().list ?? [])
        .filter(({ kind }) => kind !== 'cloud')
        .sort((one, other) => Number(other.id === projectId) - Number(one.id === projectId))
      const needs = { folders, addFolder: projects.add, onStarted: campaigns.select }
      void hold(session => newCampaignConversation(session, needs))
    },
  }
})
