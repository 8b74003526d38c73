/** Lines that the Commander hasn't answered yet, kept like unsent words: a reload or a kill loses none. */
import { recordOf, textOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import type { CommanderLine } from '../../../lib/teamHub/commander/context/transcript'
import { chatDrafts } from '../../chat/composer/drafts/chatDrafts'
import { newMessageId } from '../../chat/model/turns/turn'
import { keptTexts } from '../../keptTexts'

export interface OpenLinesNeeds {
  /** Shared by all windows. A page that goes frees its locks. */
  locks: Pick<LockManager, 'request'>
}

export function createOpenLines({ locks }: OpenLinesNeeds) {
  const keysOf = (projectId: string) => `commander-line:${projectId}:`

  /** Held until the page goes, since other windows learn late that the line is answered. */
  const claim = (key: string) =>
    new Promise<boolean>(resolve => {
      void locks.request(key, { ifAvailable: true }, lock => {
        resolve(Boolean(lock))
        return lock && new Promise(() => {})
      })
    })

  return {
    async keepUntil(projectId: string, line: CommanderLine, answered: () => Promise<void>): Promise<void> {
      const key = keysOf(projectId) + newMessageId()
      await claim(key)
      keptTexts.write(key, JSON.stringify(line))
      await answered().finally(() => keptTexts.remove(key))
    },

    /** The unanswered lines of pages that have gone. Only one window gets each line, to report it. */
    async takeCutOff(projectId: string): Promise<CommanderLine[]> {
      const kept = chatDrafts.entries().filter(([key]) => key.startsWith(keysOf(projectId)))
      const cutOff = await Promise.all(
        kept.map(async ([key, { text }]) => ((await claim(key)) ? { key, text } : [])),
      )
      return cutOff.flat().flatMap(({ key, text }) => {
        keptTexts.remove(key)
        const line = recordOf(jsonOf(text))
        return textOf(line.text) ? { text: textOf(line.text), selection: recordOf(line.selection) } : []
      })
    },
  }
}
