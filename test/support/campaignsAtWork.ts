/** Zero Dizevudi behind its channel, with the stand-ins for the command-line tool and Claude, and one project. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { zeroDizevudiFeature } from '../../src/features/apps/zeroDizevudi'
import { createCampaignProcesses } from '../../src/lib/apps/zeroDizevudi/campaignProcesses'
import { createAskModel } from '../../src/lib/apps/zeroDizevudi/team/askModel'
import type { PublishLab } from '../../src/lib/apps/zeroDizevudi/townLab/labPublisher'
import { createZeroDizevudi } from '../../src/lib/apps/zeroDizevudi/zeroDizevudi'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { sendSignal } from '../../src/lib/base/process/sendSignal'
import { createAskClaude } from '../../src/lib/engines/claude/askClaude'
import { fakeClaude, fakeClaudeBin } from '../fakes/claude/fakeClaude'
import { campaignRecord } from '../fakes/nuvro/campaignRecord.js'
import { documentStore } from './documentStore'
import { fakeBridge } from './fakeIpc'
import { nuvroCliAtWork } from './nuvroCliAtWork'
import { temporaryFolder } from './temporaryFolder'

export function campaignsAtWork() {
  const [home, folder] = [temporaryFolder(), temporaryFolder()]
  const { tool, env, nuvroCli, runProcessCapture } = nuvroCliAtWork(home)
  const claude = fakeClaude()
  const publishLab = vi.fn<PublishLab>(() => true)
  const whoIsIn = vi.fn(async () => 'ann')
  const indexFile = join(home, 'zero-dizevudi.json')
  const entries = () => JSON.parse(readFileSync(indexFile, 'utf8')).campaigns

  function write(file: string, content: unknown): void {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content))
  }

  /** Like one start of the application. */
  function launch() {
    const { bridge, tarquen } = fakeBridge()
    const processes = createCampaignProcesses({
      env,
      appFolder: home,
      checkouts: [],
      nuvroCli,
      runProcessCapture,
    })
    const campaigns = createZeroDizevudi({
      indexFile,
      logDir: join(home, 'logs'),
      queueFileOperation: createFileQueue().queueFileOperation,
      changeMarkdown: documentStore().changeMarkdown,
      processes: {
        ...processes,
        async spawnRun(...args) {
          const run = await processes.spawnRun(...args)
          onTestFinished(() => void sendSignal(-run.pid, 'SIGKILL'))
          return run
        },
      },
      askModel: createAskModel(
        createAskClaude({
          find: async () => fakeClaudeBin,
          env: async () => ({ ...env, ...claude.env }),
          runProcessCapture,
        }),
      ),
      publishLab,
      whoIsIn,
      now: () => Date.UTC(2026, 4, 1),
    })
    const safeProjectPathAsync = async (path: unknown) => (path === folder ? folder : null)
    zeroDizevudiFeature({ bridge, isTrustedSender: () => true, safeProjectPathAsync, campaigns })
    const ask = (op: string, fields: object = {}) => tarquen.zeroDizevudi({ op, id: 'cmp-beans', ...fields })
    return { ask, campaigns }
  }

  return {
    ...{ home, folder, tool, claude, publishLab, whoIsIn, indexFile, entries, write, launch, ...launch() },
    env: env as NodeJS.ProcessEnv,
    read: (file: string) =>
      existsSync(join(folder, file)) ? readFileSync(join(folder, file), 'utf8') : undefined,
    callsOf: (command: string) => tool.calls().filter(({ args }) => args.join(' ').startsWith(command)),

    /** The campaign `cmp-beans` exists, and this computer has started it. */
    lay(fields: object = {}, entry: object = {}): void {
      write(join(folder, 'nuvro/campaigns/cmp-beans/campaign.json'), campaignRecord(fields))
      write(indexFile, { version: 2, campaigns: [{ id: 'cmp-beans', folder, seen: [], ...entry }] })
    },
  }
}
