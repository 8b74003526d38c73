/** The lane of chats on Muse. */
import { createMuseLane } from '../../lib/engines/muse/museLane'
import type { Areas } from '..'
import { acpSlots } from '../slots'

export function assembleMuse(areas: Areas): void {
  const { application, chat, engines, launch, threads } = areas
  chat.addLane(
    createMuseLane({
      home: launch.home,
      env: launch.env,
      settings: application.settings,
      chat: chat.turns,
      requests: application.requests,
      receipts: threads.receipts,
      chatFolder: engines.chatFolder,
      members: acpSlots(areas).members,
    }),
  )
}
