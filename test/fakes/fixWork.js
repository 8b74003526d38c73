/**
 * What the stand-in engines do in a fix run. Words in the problem choose how: "for ever" never ends, "carelessly" leaves
 * something that the reviewer rejects until the builder has read that review.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

export const FIX_PROMPT = 'Fix this explicitly flagged problem in the selected repository: '
export const REVIEW_PROMPT = 'You are the independent code reviewer'
const REJECTION = 'REJECT: a TODO is left in FIXES.md'

export async function buildFix(prompt, cwd) {
  const [problem] = prompt.slice(FIX_PROMPT.length).split('\n')
  if (problem.includes('for ever')) await new Promise(() => setInterval(() => {}, 1000))
  function write(name, text) {
    mkdirSync(dirname(join(cwd, name)), { recursive: true })
    writeFileSync(join(cwd, name), text)
  }

  const isCareless = problem.includes('carelessly') && !prompt.includes(REJECTION)
  write('FIXES.md', `Fixed: ${problem}\n${isCareless ? 'TODO\n' : ''}`)
  const [regression] = /scripts\/test-problem-[\w-]+\.js/.exec(prompt) ?? []
  if (regression)
    write(
      regression,
      `import('node:fs').then(({ existsSync, readFileSync }) => {
  if (!existsSync('FIXES.md') || !readFileSync('FIXES.md', 'utf8').includes(${JSON.stringify(problem)})) throw new Error('not fixed')
})\n`,
    )
  const [, folder, slug, purpose] = /Author (\S+\/(\S+))\/APP\.md.* purpose "(.*?)"/.exec(prompt) ?? []
  if (folder) {
    const title = { 'reading-list': 'Reading list', notes: 'Notes', ideas: 'Ideas' }[purpose]
    const head = `slug: ${slug}\nname: ${title}\ndescription: Kept on this computer.\nsurfaces: [desktop]\nrender: local`
    const fields = [
      { name: 'title', label: 'Title', kind: 'text', required: true },
      { name: 'body', label: 'Notes', kind: 'textarea', required: false },
    ]
    write(`${folder}/APP.md`, `---\n${head}\n---\n`)
    write(`${folder}/local-app.json`, JSON.stringify({ version: 1, purpose, title, fields }))
  }
  const builder = [
    '-c',
    'user.name=Builder',
    '-c',
    'user.email=builder@nuvro.example',
    '-c',
    'commit.gpgsign=false',
  ]
  for (const args of [
    ['add', '-A'],
    [...builder, 'commit', '--allow-empty', '-m', `Fix: ${problem}`],
  ])
    execFileSync('git', args, { cwd, stdio: 'pipe' })
  return 'The fix is committed.'
}

export function reviewFix(prompt) {
  const { snapshot } = JSON.parse(prompt.split('\n\n').at(-1))
  return `I read the patch.\n${snapshot.diff.includes('+TODO') ? REJECTION : 'SIGNOFF: the change does what was asked'}`
}
