/**
 * One turn on the cloud engine's fast lane, for a teammate whose own engine can't be used. The prompt comes on standard
 * input, the tools work in the working folder, and the records are those of the `qv` that ships with the application.
 */
import { once } from 'node:events'
import { text } from 'node:stream/consumers'
import { readWorkerLines } from '../src/lib/base/process/readWorkerLines'
import { spawnTied } from '../src/lib/base/process/tiedChild'
import { buildQvStreamArgs, memberQvBinAsync, qvLaunch } from '../src/lib/engines/qv/qvProgram'
import { createQvReader } from '../src/lib/memberRuns/lanes/nuvroLane'
import { runScript } from './lib/runScript'

runScript({}, async ({ appPath }) => {
  const turn = buildQvStreamArgs({ lane: 'fast', route: 'cloud', prompt: await text(process.stdin) })
  const qv = await qvLaunch((await memberQvBinAsync({ env: process.env, appFolder: appPath })) || 'qv')
  const { child } = spawnTied(qv.command, [...qv.args, ...turn], {
    env: { ...process.env, ...qv.env },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const records = createQvReader(() => {})
  readWorkerLines(child.stdout!, records.read, records.skipOversized)
  child.stdout!.pipe(process.stdout, { end: false })
  await once(child, 'close')
  return records.finish().isOk ? 0 : 1
})
