// Stands in for home_player.py: `download`, `probe`, `serve` and `chat`.
import { existsSync, mkdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { json } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { kindOf, usualReply } from './fakeModel.js'
import { standIn } from './program.js'

const [script, command, ...args] = process.argv.slice(1)
const { behaviour, note, begin } = standIn(dirname(script))
const { HF_ENDPOINT, HF_HUB_CACHE, HF_HUB_OFFLINE, TARQUEN_HOME_MODEL_REVISION: revision } = process.env
const model = args[args.indexOf('--model') + 1]
const cache = join(HF_HUB_CACHE, `models--${model.replaceAll('/', '--')}`)
const snapshot = join(cache, 'snapshots', revision)
const FILES = ['config.json', 'tokenizer.json', 'model.safetensors']
const SIZE = 2_278_972_236
const tell = event => console.log(JSON.stringify(event))

await begin(command, args)
console.log('Some library has something to say.')
if (command !== 'download' && !FILES.every(name => existsSync(join(snapshot, name)))) {
  tell({ type: 'error', error: 'the model is not in the cache', part: 'model' })
  process.exit(1)
}
await { download, probe: () => tell({ type: 'ready' }), serve, chat }[command]()

async function download() {
  if (HF_HUB_OFFLINE) throw new Error('The hub is offline.')
  for (const folder of [snapshot, join(cache, 'blobs')]) mkdirSync(folder, { recursive: true })
  for (const [index, name] of FILES.entries()) {
    if (existsSync(join(snapshot, name))) continue
    const blob = join(cache, 'blobs', name)
    writeFileSync(
      `${blob}.incomplete`,
      await (await fetch(`${HF_ENDPOINT}/${model}/resolve/${revision}/${name}`)).text(),
    )
    await pause((behaviour().paceMs ?? 0) * 30)
    renameSync(`${blob}.incomplete`, blob)
    symlinkSync(blob, join(snapshot, name))
    tell({ type: 'progress', done: Math.round((SIZE * (index + 1)) / FILES.length), total: SIZE })
  }
  tell({ type: 'verifying' })
}

function serve() {
  const cancels = new Map()
  createInterface({ input: process.stdin }).on('line', line => {
    const { id, ...request } = JSON.parse(line)
    if (request.type === 'cancel') return cancels.get(id)?.abort()
    cancels.set(id, new AbortController())
    reply(request, event => tell({ id, ...event }), cancels.get(id).signal)
  })
  tell({ type: 'ready' })
}

async function chat() {
  await reply({ ...(await json(process.stdin)), stream: true }, tell, new AbortController().signal)
}

async function reply(request, tell, signal) {
  const kind = kindOf(request)
  const asked = request.messages.at(-1).content
  note('requests.jsonl', { ...request, kind, command })
  const { replies = [], paceMs = 0 } = behaviour()
  const scripted = replies.find(one => (one.kind ?? 'answer') === kind && asked.includes(one.when ?? ''))
  const { text = usualReply(kind, request.messages), finish = 'stop', hangs, dies } = scripted ?? {}
  const pieces = text.replace('{now}', Date.now()).match(/\s*\S+|\s+/g) ?? []
  for (const piece of request.stream ? pieces : []) {
    if (signal.aborted) break
    tell({ type: 'delta', text: piece })
    await pause(paceMs)
  }
  if (dies) process.exit(3)
  if (hangs) await pause(120_000, undefined, { signal }).catch(() => {})
  tell({
    type: 'done',
    text,
    finish,
    tokens: pieces.length,
    tokens_per_sec: 40,
    seconds: 0.1,
    stopped: signal.aborted,
  })
}
