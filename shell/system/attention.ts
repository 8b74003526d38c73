import x11 from 'x11'
import { runningEngine } from '../startEngine'
import { ask, xServer } from './xServer'

const ADD = 1

/** Highlights the browser's first window in the task bar, until the person turns to it. */
export async function demandAttention(): Promise<void> {
  const [{ client, root }, { browser }] = await Promise.all([xServer(), runningEngine()])
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
  const browserId = processInfo.find(({ type }) => type === 'browser')?.id

  const atom = (name: string) => ask<number>(reply => client.InternAtom(false, name, reply))
  async function numbers(window: number, property: string): Promise<number[]> {
    const name = await atom(property)
    const { data } = await ask<{ data: Buffer }>(reply =>
      client.GetProperty(0, window, name, 0, 0, 4096, reply),
    )
    return Array.from({ length: data.length / 4 }, (_, at) => data.readUInt32LE(at * 4))
  }

  for (const window of await numbers(root, '_NET_CLIENT_LIST')) {
    const [owner] = await numbers(window, '_NET_WM_PID')
    if (owner !== browserId) continue
    const event = x11.packEvent({
      name: 'ClientMessage',
      wid: window,
      format: 32,
      message_type: await atom('_NET_WM_STATE'),
      data: [ADD, await atom('_NET_WM_STATE_DEMANDS_ATTENTION'), 0, 1, 0],
    })
    const toWindowManager = x11.eventMask.SubstructureRedirect | x11.eventMask.SubstructureNotify
    return ask(reply => client.SendEvent(root, 0, toWindowManager, event, reply))
  }
}
