/** The feed's goal, engines and members, and what the person has taught them. */
import { answer, changeFeed, membersOf, onlyForPeople, readFeed, refuse, words } from './store.js'

const ENGINES = [
  { id: 'claude', name: 'Claude', where: 'local', usable: true },
  { id: 'codex', name: 'Codex', where: 'local', usable: true },
  { id: 'nuvro', name: 'Nuvro', where: 'nuvro', needs_sign_in: true, reason: 'Sign in to use this.' },
]

export const settingsCommands = {
  theme: showOrChange(
    ({ theme }) => theme,
    feed => Object.assign(feed.theme, { text: words[1] }),
  ),

  notes: showOrChange(
    ({ notes }) => ({ notes }),
    feed => Object.assign(feed, { notes: feed.notes.filter(({ id }) => id !== words[1]) }),
  ),

  settings: showOrChange(
    ({ settings }) => ({
      settings: { ...settings, model_engines: ['claude', 'codex'], engine_available: true },
    }),
    ({ settings }) => {
      const [, name, value, model = null] = words
      if (name === 'everyone') settings.everyone = value === 'on'
      else Object.assign(settings, { default_engine: value, model_in_effect: model })
    },
  ),

  engines: () => answer({ engines: ENGINES, default_engine: readFeed().settings.default_engine }),

  members: () => answer({ members: membersOf(readFeed()) }),

  member: showOrChange(
    feed => ({ members: membersOf(feed) }),
    feed => {
      const [state, name] = words
      if (!membersOf(feed).some(member => member.name === name)) refuse(`There is no member ${name}.`)
      feed.off = feed.off.filter(other => other !== name).concat(state === 'off' ? name : [])
    },
  ),
}

/** With words, it changes. */
function showOrChange(show, change) {
  return () => {
    if (words.length > 0) {
      onlyForPeople()
      changeFeed(change)
    }
    answer(show(readFeed()))
  }
}
