/** Codex in a folder that the person doesn't trust. */
import { bringsSettings, settingsPlaces } from '../../security/folderTrust/folderWishes'
import { override } from './codexSettings'

/**
 * Leave out the settings that came with the folder. Codex has often noted by itself that it trusts a folder, or the one
 * above, as it does for good wherever it may write. Where it is told not to, it would ask about every command: instead it
 * works as in any folder that it doesn't know, where it reads freely and asks before it writes.
 */
export async function foreignFolderArguments(folder: string): Promise<string[]> {
  if (!(await bringsSettings(folder, ['Codex']))) return []
  const places = await settingsPlaces(folder)
  const untrusted = places.map(place => `${JSON.stringify(place)}={trust_level="untrusted"}`)
  return [
    ...['-c', `projects={${untrusted.join()}}`],
    ...override('approval_policy', 'on-request'),
    ...override('sandbox_mode', 'read-only'),
  ]
}
