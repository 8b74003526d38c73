import { mkdirSync, readdirSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { pretendMacForHome, startHomeStandIns } from '../../../test/fakes/homePlayer/standIns'
import type { Measure } from '../measurement'
import { startApplication, withHome } from '../running'

const turns = 15

/** Measures how long the helper's first word takes to the page: the word is the time at which it was sent. */
export const measure: Measure = screen =>
  withHome(async home => {
    const folder = join(home, 'stand-ins')
    mkdirSync(folder)
    const olni = await startHomeStandIns(folder)
    olni.behave({ replies: [{ text: '{now} is the time.' }], paceMs: 10 })
    const { page, stop } = await startApplication(home, screen, {
      env: { ...olni.env, ...pretendMacForHome(folder) },
    })
    await page.evaluate(`new Promise((resolve, reject) => {
      tarquen.onHomePlayerEvent(({ state, reason }) => (reason ? reject(Error(reason)) : state === 'ready' && resolve()))
      tarquen.signHomePlayer().then(({ installBlocked }) => installBlocked && reject(Error(installBlocked)))
    })`)

    const firstWords: number[] = []
    for (let turn = 0; turn < turns; turn++) {
      const start = { requestId: `r${turn}`, threadId: 't1', messages: [{ role: 'user', content: 'Hello' }] }
      firstWords.push(
        (await page.evaluate(`new Promise((resolve, reject) => {
          let delay
          tarquen.onChatEvent(({ type, data, error }) => {
            if (data?.type === 'text_delta') delay ??= Date.now() - parseInt(data.content)
            error ? reject(Error(error)) : type === 'end' && resolve(delay)
          })
          tarquen.startHomeChat(${JSON.stringify(start)})
        })`)) as number,
      )
    }

    // The model's file is enlarged to its real size, so that the model is checked again.
    const { HF_HUB_CACHE: hub } = olni.env
    truncateSync(join(hub, readdirSync(hub)[0]!, 'blobs/model.safetensors'), 2 * 1024 ** 3)
    const waits = (await page.evaluate(`(async () => {
      let isChecked = false
      tarquen.getHomePlayerStatus().finally(() => (isChecked = true))
      const waits = []
      while (!isChecked) {
        const askedAt = performance.now()
        await tarquen.listProjects()
        waits.push(performance.now() - askedAt)
      }
      return waits
    })()`)) as number[]
    await stop()
    olni.close()
    return [
      { name: "From the local model's first word to the page", unit: 'ms', runs: firstWords, aim: 20 },
      {
        name: 'Longest wait for the main process while a 2 GB model is checked',
        unit: 'ms',
        runs: [Math.max(...waits)],
        aim: 50,
      },
    ]
  })
