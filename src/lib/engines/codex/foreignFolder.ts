/** Codex in a folder that the person doesn't trust. */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { readTextOrEmpty, realPathOf } from '../../base/files/fileProbes'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { recordsOf, textOf } from '../../base/json/fields'
import { repositoryAround } from '../../base/process/git'
import { cutText } from '../../base/text/plainText'
import { bringsSettings, settingsPlaces } from '../../security/folderTrust/folderWishes'
import { noteAt } from '../claude/foreignFolder'
import { override } from './codexSettings'
import type { OpenThread } from './codexThread'

/** Codex itself reads no more. */
const LONGEST_NOTES = 32_768

/**
 * Leave out the settings that came with the folder. Codex has often noted by itself that it trusts a folder, or the one
 * above, as it does for good wherever it may write.
 */
export async function withoutFolderSettings(folder: string): Promise<string[]> {
  if (!(await bringsSettings(folder, ['Codex']))) return []
  const places = await settingsPlaces(folder)
  const untrusted = places.map(place => `${JSON.stringify(place)}={trust_level="untrusted"}`)
  return ['-c', `projects={${untrusted.join()}}`]
}

/**
 * For a chat. In a folder that Codex is told not to trust, it would ask about every command: instead it works as in any
 * folder that it doesn't know, where it reads freely and asks before it writes, unless the person's own settings say
 * otherwise. `env` is what Codex starts with.
 */
export async function foreignFolderArguments(folder: string, env: NodeJS.ProcessEnv): Promise<string[]> {
  const untrusted = await withoutFolderSettings(folder)
  if (untrusted.length === 0) return []
  const own = await ownSettings(env)
  return [
    ...untrusted,
    ...(/^\s*approval_policy\b/m.test(own) ? [] : override('approval_policy', 'on-request')),
    ...(/^\s*(sandbox_mode|default_permissions)\b/m.test(own) ? [] : override('sandbox_mode', 'read-only')),
  ]
}

/**
 * Puts the notes that people keep for Codex in the folder before the message, unless the thread has them. Codex leaves them
 * out with the settings, but they are only texts. In a thread for which it has read them before, it says that they no
 * longer apply.
 */
export async function withForeignNotes(
  message: string,
  folder: string,
  { isNew, turns = [] }: Pick<OpenThread, 'isNew' | 'turns'> = { isNew: true },
): Promise<string> {
  const notes = await notesIn(folder)
  const said = turns.flatMap(({ items = [] }) => items).flatMap(({ content }) => recordsOf(content))
  const lacksNotes = isNew || (said.length > 0 && !said.some(({ text }) => textOf(text).includes(notes)))
  return notes && lacksNotes ? `${notes}\n\n---\n\n${message}` : message
}

/** As for Codex, those above count up to the repository's top. */
async function notesIn(folder: string): Promise<string> {
  const places = await settingsPlaces(folder)
  const top = repositoryAround(places[0]!) ?? places[0]!
  async function noteIn(place: string): Promise<string> {
    const path = await realPathOf(join(place, 'AGENTS.md'))
    return pathIsUnder(path, top) ? noteAt(path) : ''
  }
  const notes = await Promise.all(places.filter(place => pathIsUnder(place, top)).map(noteIn))
  return cutText(notes.reverse().filter(Boolean).join('\n\n'), LONGEST_NOTES)
}

/** Those that hold everywhere, which come before the first section. */
async function ownSettings(env: NodeJS.ProcessEnv): Promise<string> {
  const codexHome = env.CODEX_HOME || join(env.HOME || homedir(), '.codex')
  const [topLevel = ''] = (await readTextOrEmpty(join(codexHome, 'config.toml'))).split(/^\s*\[/m)
  return topLevel
}
