/**
 * What every stand-in engine does for a teammate. In a tick it writes a note on its job and commits it, with real git;
 * a job that has its note already leaves it nothing to do. FAKE_WORK_STEP_MS slows the steps down, for a person to follow.
 */
import { execFileSync } from 'node:child_process'
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'

export const TICK_PROMPT = 'You are the Nuvro team member'

/**
 * Answers its last words.
 * @param {string} prompt
 * @param {(step: { command?: string, path?: string }) => unknown} tell
 */
export async function workOneTick(prompt, tell) {
  const [, slug, source] = /member "(.+?)".* lives at (.+)\.$/m.exec(prompt) ?? []
  const feedback = textOf(`${source}/nuvro/team/${slug}/feedback.md`)
  const [, job = 'Look around'] =
    /^> (.+)/m.exec(prompt) ?? /^- \[ \] (.+)/m.exec(feedback) ?? /Active goal: (.+)/.exec(prompt) ?? []
  const path = `notes/${slug}.md`
  const step = async (/** @type {Parameters<typeof tell>[0]} */ what) => {
    await tell(what)
    await pause(Number(process.env.FAKE_WORK_STEP_MS ?? 0))
  }

  await step({ command: `git log --oneline -- ${path}` })
  const heading = `## ${job}\n`
  if (git('log', '--format=%s').includes(job)) return 'My note on this is saved already, so I rest.'

  await step({ path })
  mkdirSync('notes', { recursive: true })
  if (!textOf(path).includes(heading))
    appendFileSync(path, `${heading}\nI looked into it: begin with the north bed.\n\n`)
  await step({ command: `git commit ${path}` })
  git('add', path)
  git('commit', '-m', `Note: ${job}`)
  return `I wrote what I found into ${path}. Next: try it on the north bed.`
}

/**
 * In a new teammate's first meeting, takes the person's answer for its mission. Answers nothing for any other prompt.
 * @param {string} prompt
 */
export function meetFirst(prompt) {
  const [, folder] = /you just joined this team\..*?(nuvro\/team\/[^/]+)\//.exec(prompt) ?? []
  if (!folder) return undefined
  const mission = prompt.trim().split('\n').at(-1) ?? ''
  for (const file of [`${folder}/MEMBER.md`, `${folder}/MISSION.md`]) {
    const text = textOf(file).replaceAll('Team member in setup', 'Garden helper')
    writeFileSync(
      file,
      text.replaceAll('To be defined in the first conversation.', () => mission.replaceAll('"', "'")),
    )
  }
  return 'Good. I wrote that down as my mission.'
}

const textOf = (/** @type {string} */ file) => (existsSync(file) ? readFileSync(file, 'utf8') : '')

const AUTHOR = ['user.name=Teammate', 'user.email=teammate@nuvro.example', 'commit.gpgsign=false']

const git = (/** @type {string[]} */ ...args) =>
  execFileSync('git', [...AUTHOR.flatMap(setting => ['-c', setting]), ...args], { encoding: 'utf8' })
