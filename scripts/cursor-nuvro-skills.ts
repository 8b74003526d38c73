/** `cursor-nuvro-skills --search <words> [--limit <n>] [--json]`: the installed skills that fit, for an agent to open. */
import { homedir } from 'node:os'
import { createFileQueue } from '../src/lib/base/files/fileQueue'
import { searchSkills } from '../src/lib/engines/skills/searchSkills'
import { discoverCursorLocalSkillManifests } from '../src/lib/engines/skills/skillManifests'
import { createTrustedFolders } from '../src/lib/security/folderTrust/trustedFolders'
import { runScript } from './lib/runScript'

const options = { search: { type: 'string' }, limit: { type: 'string' }, json: { type: 'boolean' } } as const

runScript({ options }, async ({ values }) => {
  if (!values.search) throw new Error('Usage: cursor-nuvro-skills --search <words> [--limit <n>] [--json]')
  const home = homedir()
  const { isTrusted } = createTrustedFolders({ home, ...createFileQueue() })
  const all = await discoverCursorLocalSkillManifests({ home, env: process.env, isTrusted }, process.cwd())
  const skills = searchSkills(all, values.search).slice(0, Number(values.limit) || undefined)
  if (values.json) console.log(JSON.stringify({ ok: true, skills }, null, 2))
  else for (const { name, path } of skills) console.log(`${name}\t${path}`)
  return 0
})
