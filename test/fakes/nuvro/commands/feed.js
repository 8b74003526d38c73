/** The feed is the largest family; its commands lie in ../feed/. */
import { cardCommands } from '../feed/cards.js'
import { settingsCommands } from '../feed/settings.js'
import { setupCommands } from '../feed/setup.js'
import { talkCommands } from '../feed/talk.js'

const known = Object.entries({ ...cardCommands, ...talkCommands, ...settingsCommands, ...setupCommands })

export const commands = {
  ...Object.fromEntries(known.map(([name, run]) => [`feed ${name}`, run])),
  feed() {
    console.error('nuvro: unknown feed command')
    process.exit(2)
  },
}
