/** New members, and the engines that they work with. Its Grok is installed, but not signed in. */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { args, hasFlag, print, readText } from '../tool.js'

const TOOLS = [
  { engine: 'claude', tool: 'Claude', models: ['claude-opus-5-5', 'claude-sonnet-5-5'] },
  { engine: 'codex', tool: 'codex', models: [] },
  { engine: 'grok', tool: 'grok', models: [] },
]

export const commands = {
  'member create': create,
  'engine roster': () => print(hasFlag('--available') ? { ok: true, tools: TOOLS } : roster()),
}

function create() {
  const given = name => args.find(arg => arg.startsWith(`--${name}=`))?.slice(name.length + 3) ?? ''
  const fields = `name: ${args[2]}\nrole: ${given('role')}\ndescription: "${given('description')}"`
  mkdirSync(`nuvro/team/${args[2]}`, { recursive: true })
  writeFileSync(`nuvro/team/${args[2]}/MEMBER.md`, `---\n${fields}\n---\n`)
}

function roster() {
  const lines = readText('nuvro/ROSTER.md').matchAll(/^- ([\w-]+): (\w+)(?:, model: (\S+))?$/gm)
  const team = [...lines]
    .filter(([, member]) => existsSync(`nuvro/team/${member}`))
    .map(([, member, tool, model]) => ({
      member,
      engine: tool.toLowerCase(),
      model,
      source: 'team',
      job: 'build',
    }))
  const workers = [{ engine: 'claude', model: null }]
  const runs = {
    build: { engine: 'codex', model: 'gpt-6-astra' },
    review: { engine: 'claude', model: 'claude-opus-5-5' },
  }
  return {
    ok: true,
    team,
    jobs: ['search', 'review', 'build'].map(job => ({ job, workers, runs: runs[job] })),
    warnings: team
      .filter(({ engine }) => engine === 'grok')
      .map(({ member }) => `${member}: grok is not signed in.`),
  }
}
