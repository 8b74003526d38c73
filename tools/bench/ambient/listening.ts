import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { NightModeNeeds } from '../../../src/lib/ambient/service/contract'
import { dayFolder, nightDateKey } from '../../../src/lib/ambient/service/day/dayFolder'
import { createNightModeService } from '../../../src/lib/ambient/service/nightMode'
import type { Machine } from '../../../src/lib/base/machine'
import type { NightModeStatus } from '../../../src/types'
import { ambientNeeds } from '../../../test/fakes/ambient/neighbours'
import { layAmbientPrograms } from '../../../test/fakes/ambient/programs'
import type { Measure } from '../measurement'
import { withHome } from '../running'

const mac: Machine = { platform: 'darwin', arch: 'arm64', program: () => 'true', chip: async () => '' }

const line = (words: string) => `- ${new Date().toISOString()}  ${words}\n`

export const measure: Measure = () =>
  withHome(async home => {
    const env = layAmbientPrograms(join(home, 'programs'))
    let sentenceAt = 0
    const answerWith: NightModeNeeds['answerWith'] = async (_, onDelta) => {
      sentenceAt = performance.now()
      onDelta('It is noon. ')
      return 'It is noon.'
    }

    async function listen(earlierLines: number) {
      const root = join(home, `after-${earlierLines}`)
      const { dir, live } = dayFolder(root, nightDateKey())
      mkdirSync(dir, { recursive: true })
      writeFileSync(live, line('something that was said earlier in the day').repeat(earlierLines))
      let onStatus = (_: NightModeStatus) => {}
      const service = createNightModeService({
        ...ambientNeeds(root, mac, env),
        answerWith,
        onStatus: status => onStatus(status),
        timings: { listenPollMs: 1, statusEmitMs: 0, wakeCooldownMs: 0 },
      })
      await service.start({ deep: { enabled: false } })
      /** Returns the time when the first matching status was pushed. */
      const next = (fits: (status: NightModeStatus) => unknown) =>
        new Promise<number>(resolve => {
          onStatus = status => fits(status) && resolve(performance.now())
        })

      return {
        stop: () => service.stop({ fast: true }),
        async timeOfLine() {
          const [before, started] = [service.status().linesHeard!, performance.now()]
          appendFileSync(live, line('a new thought'))
          return (await next(({ linesHeard }) => linesHeard! > before)) - started
        },
        async timeToSpeech() {
          appendFileSync(live, line('Maple, what is the time?'))
          const speakingAt = await next(({ speaking }) => speaking)
          await next(({ speaking }) => !speaking)
          return speakingAt - sentenceAt
        },
      }
    }

    const [empty, full] = [await listen(0), await listen(20_000)]
    const [bare, lines, speech]: [number[], number[], number[]] = [[], [], []]
    for (let round = 0; round < 200; round++) {
      bare.push(await empty.timeOfLine())
      lines.push(await full.timeOfLine())
    }
    for (let round = 0; round < 15; round++) speech.push(await full.timeToSpeech())
    await Promise.all([empty.stop(), full.stop()])
    return [
      { name: "From the model's first sentence to the voice", unit: 'ms', runs: speech, aim: 50 },
      {
        name: 'A heard line after 20,000 others',
        unit: 'ms',
        runs: lines,
        bare: { name: 'on an empty day', runs: bare },
        aim: 1.2,
      },
    ]
  })
