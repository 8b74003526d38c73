import type { ScreenSaver } from 'x11'
import { connectBus } from '../system/dbus'
import type { PowerSystem } from '.'

const LOGIN = { path: '/org/freedesktop/login1', interface: 'org.freedesktop.login1.Manager' }
const SCREEN_SAVERS = ['org.freedesktop', 'org.gnome', 'org.cinnamon', 'org.mate', 'org.xfce'].map(maker => ({
  path: `/${maker.replace('.', '/')}/ScreenSaver`,
  interface: `${maker}.ScreenSaver`,
}))
const IDLE_MONITOR = {
  destination: 'org.gnome.Mutter.IdleMonitor',
  path: '/org/gnome/Mutter/IdleMonitor/Core',
  interface: 'org.gnome.Mutter.IdleMonitor',
}

export const watch: PowerSystem['watch'] = tell => {
  const sleep = async () =>
    connectBus('system').listen(LOGIN, 'PrepareForSleep', (begins: boolean) =>
      tell(begins ? 'suspend' : 'resume'),
    )
  const lock = async () => {
    const bus = connectBus('session')
    for (const saver of SCREEN_SAVERS)
      await bus.listen(saver, 'ActiveChanged', (on: boolean) => tell(on ? 'lock-screen' : 'unlock-screen'))
  }
  // Each of the two buses may be missing.
  return Promise.allSettled([sleep(), lock()])
}

export const idleMs: PowerSystem['idleMs'] = () => (process.env.WAYLAND_DISPLAY ? askDesktop() : askXServer())

async function askDesktop(): Promise<number> {
  const bus = connectBus('session')
  return bus.call<number>(IDLE_MONITOR, 'GetIdletime').finally(bus.close)
}

async function askXServer(): Promise<number> {
  const { ask, xServer } = await import('../system/xServer')
  const { client, root } = await xServer()
  const saver = await ask<ScreenSaver>(reply => client.require('screen-saver', reply))
  const { idle } = await ask<{ idle: number }>(reply => saver.QueryInfo(root, reply))
  return idle
}
