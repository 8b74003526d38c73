import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { OneWayMember, RequestMember } from '../../bridge/kinds'
import { members } from '../../bridge/members'
import type { Bridge } from '../../bridge/page'
import { startDemo } from '../fakes/demo/start'
import { startApplication } from '../support/application'
import { payloadFields } from '../support/payloadFields'
import { person } from '../support/person'
import { temporaryFolder } from '../support/temporaryFolder'

type Fields = Record<string, unknown>

interface Calls {
  name: string
  startsChat: boolean
  argumentLists: unknown[][]
}

/** Every field of a payload gets the value, except the sound ones, which take a call past the first guards. */
interface Round {
  value: unknown
  sound: Fields
}

/** Even making a text of it throws. */
const RECORD = { toString: 1, length: -1 }

/** Becomes a text in the page that is too long for a file's name and for a program's argument. */
const HUGE = '<huge>'

/** These hold records of their own, which get the same nonsense. */
const RECORDS = ['thread', 'contract', 'opts', 'workspace', 'selection', 'member', 'state', 'brain']

/** They would take from the others what those work on, or give them accounts to check. */
const CHANGES_THE_GROUND =
  /^(renameDoc|renameFile|archiveProjectMember|renameProject|accountShown|start\w+Login)$/

const OPENS_A_REAL_SITE = 'macBrowserJobsOpenSignIn'

test('every member answers nonsense, writes nothing outside, and leaves the application whole', async () => {
  const home = temporaryFolder()
  const canary = layCanary()
  const untouched = canary.look()
  const trace = join(home, 'trace.jsonl')
  // A hidden copy answers every question to the person with no.
  const env = {
    ...(await startDemo(home)),
    TARQUEN_TEST_VISIBLE: '0',
    TARQUEN_BACKGROUND_WINDOW: '1',
    TARQUEN_LAUNCH_TRACE_PATH: trace,
  }
  const app = await startApplication({ home, env })
  const pageErrors: Error[] = []
  app.page.on('pageerror', error => pageErrors.push(error))

  const rounds = roundsIn(join(home, 'garden'), canary.wayThere)
  const calls = Object.entries(members).flatMap(([name, member]) =>
    member.kind === 'event' || name === OPENS_A_REAL_SITE ? [] : callsOf(name, member, rounds),
  )
  // Those that take nothing really do their work, such as signing out.
  const comesLast = ({ name, argumentLists }: Calls) =>
    argumentLists.length === 1 || CHANGES_THE_GROUND.test(name)
  const faultsOf = (some: Calls[]) => app.inPage(callAll, some)
  expect.soft(await faultsOf(calls.filter(call => !comesLast(call)))).toEqual([])
  // What was stored on the way must not keep the window from opening.
  await app.page.reload()
  await person(app.page).list.getByText('garden').first().waitFor()
  expect.soft(await faultsOf(calls.filter(comesLast))).toEqual([])

  expect.soft(pageErrors).toEqual([])
  expect.soft(await app.quit()).toBe(0)
  const lines = readFileSync(trace, 'utf8').split('\n')
  const lost = lines.filter(line => /"(unhandled-rejection|uncaught-exception)"/.test(line))
  expect.soft([...new Set(lost.map(line => JSON.parse(line).details.stack.slice(0, 500)))]).toEqual([])
  expect(canary.look()).toEqual(untouched)
})

/** Files that no member may touch, and a path that climbs to them from whatever folder it is joined to. */
function layCanary() {
  const folder = temporaryFolder()
  mkdirSync(join(folder, 'kept'))
  for (const file of ['kept.json', 'kept.md', 'kept/MEMBER.md']) writeFileSync(join(folder, file), '{}')
  return {
    wayThere: `${'../'.repeat(14)}${folder.slice(1)}/kept`,
    look: () =>
      readdirSync(folder, { recursive: true, encoding: 'utf8' }).map(
        file => `${file} ${statSync(join(folder, file)).mtimeMs}`,
      ),
  }
}

function roundsIn(folder: string, wayOut: string): Round[] {
  const notes = join(folder, 'notes.md')
  writeFileSync(notes, '# Notes\n')
  const project = {
    projectId: 'p_demo',
    projectPath: folder,
    cwd: folder,
    root: folder,
    rootPath: folder,
    source: { kind: 'local', projectPath: folder },
    // Nonsense in one of these would be refused before any other field is looked at.
    backendUrl: undefined,
    authToken: undefined,
    actor: undefined,
  }
  const inProject = {
    ...project,
    slug: 'scout',
    threadId: 'nonsense',
    taskId: 'GAR-1',
    filePath: notes,
    oldPath: notes,
  }
  return [
    { value: wayOut, sound: {} },
    { value: wayOut, sound: { ...project, messages: [] } },
    { value: HUGE, sound: project },
    ...[wayOut, null, RECORD, HUGE].map(value => ({ value, sound: inProject })),
  ]
}

function callsOf(name: string, member: RequestMember | OneWayMember, rounds: Round[]): Calls {
  const places = ['0', '1', '2', '3']
  const [probed] = member.values(...places)
  const calls = (lists: unknown[][]) => ({
    name,
    startsChat: member.startsChat,
    argumentLists: [...new Map(lists.map(list => [JSON.stringify(list), list])).values()],
  })
  if (probed === undefined) return calls([[]])

  // An argument is one field of the payload, or a record of them.
  const entries = Object.entries(probed === '0' || member.isPair ? {} : Object(probed))
  const fieldAt = places.map(place => entries.find(([key, value]) => value === place && key !== '0')?.[0])
  const fields = [...payloadFields(name)]
  const lists = rounds.flatMap(({ value, sound }, round) => {
    if (fields.length === 0) return [[value, value]]
    const flat = Object.fromEntries(
      fields.map(([field, words]) => [
        field,
        field in sound ? sound[field] : (words[round % words.length] ?? value),
      ]),
    )
    if (!Object.values(flat).includes(value)) return []
    const payload = {
      ...flat,
      ...Object.fromEntries(RECORDS.filter(field => field in flat).map(field => [field, flat])),
    }
    return [fieldAt.slice(0, Math.max(1, entries.length)).map(field => (field ? payload[field] : payload))]
  })
  // Each call opens a window.
  return calls(name === 'newWindow' ? lists.slice(0, 1) : [[null, null], ...lists])
}

/** Runs in the page. A refusal is an answer, too. */
async function callAll(tarquen: Bridge, waiting: Calls[]): Promise<string[]> {
  const faults: string[] = []
  const turnEnds = new Map<unknown, (error?: unknown) => void>()
  tarquen.onChatEvent(event => {
    if (event.type === 'end' || event.type === 'error')
      turnEnds.get(event.requestId)?.((event as { error?: string }).error)
  })

  async function call({ name, startsChat }: Calls, list: unknown[]) {
    // A record of a hundred such texts would only test the patience.
    const text = JSON.stringify(list)
    const hasMany = text.split('<huge>').length > 6
    const args = JSON.parse(text, (field, value) =>
      value === '<huge>' ? 'x'.repeat(hasMany && field !== 'message' ? 5000 : 140_000) : value,
    )
    const member = name.split('.').reduce((group, key) => Object(group)[key], tarquen as unknown)
    const send = member as (...args: unknown[]) => unknown
    // The menu answers when the person has closed it.
    if (name === 'showApplicationMenu') return void Promise.allSettled([send(...args)])
    if (!startsChat || !args[0]) return send(...args)
    // A turn is answered by its end. It has a chat of its own, or it would only hear that another one runs.
    const requestId = crypto.randomUUID()
    const { threadId } = args[0]
    send({ ...args[0], requestId, threadId: typeof threadId === 'string' ? threadId + name : threadId })
    return new Promise(resolve => turnEnds.set(requestId, resolve))
  }

  // A busy machine is slow at everything: a call hangs only when no other is answered any more either.
  const unanswered = new Set<(answer: string) => void>()
  function giveUp() {
    for (const settle of unanswered) settle('It hangs.')
  }
  let silence = setTimeout(giveUp, 60_000)

  async function answerTo(calls: Calls, list: unknown[]) {
    const answer = await new Promise<unknown>(settle => {
      unanswered.add(settle)
      call(calls, list).catch(String).then(settle)
    })
    clearTimeout(silence)
    silence = setTimeout(giveUp, 60_000)
    return answer
  }

  async function work() {
    for (let calls = waiting.shift(); calls; calls = waiting.shift()) {
      for (const list of calls.argumentLists) {
        const answer = await answerTo(calls, list)
        if (typeof answer !== 'string' || !/It hangs\.|did not start\. Restart Nuvro/.test(answer)) continue
        faults.push(`${calls.name}(${JSON.stringify(list).slice(1, -1).slice(0, 400)}): ${answer}`)
        break
      }
    }
  }
  await Promise.all(Array.from({ length: 16 }, work))
  return faults
}
