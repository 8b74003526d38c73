/** Notices through the desktop's own service, which knows buttons and needs no window. */
import { app } from '../app'
import { connectBus } from '../system/dbus'
import type { NotificationOptions, Outcome, ShownNotice } from '.'

const SERVICE = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
}
/** The name of a click on the notice itself. */
const CLICK = 'default'
const AS_LONG_AS_USUAL = -1

/** Those that are shown, by the service's number for them. */
const open = new Map<number, (outcome: Outcome) => void>()
let connection: ReturnType<typeof connect> | undefined

export async function showOnDesktop(options: NotificationOptions): Promise<ShownNotice> {
  try {
    connection ??= connect()
    return await show(await connection, options)
  } catch (error) {
    // The next notice tries anew: the service may only have been starting.
    void connection?.then(({ bus }) => bus.close(), gone)
    connection = undefined
    throw error
  }
}

async function show(
  { bus, readsMarkup }: Awaited<ReturnType<typeof connect>>,
  { title, body = '', silent = false, actions = [] }: NotificationOptions,
): Promise<ShownNotice> {
  const id = await bus.call<number>(SERVICE, 'Notify', 'susssasa{sv}i', [
    app.getName(),
    0,
    '',
    title,
    readsMarkup ? body.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;') : body,
    [CLICK, 'Open', ...actions.flatMap(({ text }, index) => [String(index), text])],
    [['suppress-sound', ['b', silent]]],
    AS_LONG_AS_USUAL,
  ])
  const close = () => bus.call(SERVICE, 'CloseNotification', 'u', [id])
  const outcome = new Promise<Outcome>(resolve => open.set(id, resolve))
  void outcome.then(how => {
    open.delete(id)
    // Some desktops leave it standing after a click.
    if (how !== 'close') close().catch(gone)
  })
  return { outcome, close }
}

async function connect() {
  const bus = connectBus('session')
  try {
    const [capabilities] = await Promise.all([
      bus.call<string[]>(SERVICE, 'GetCapabilities'),
      bus.listen(SERVICE, 'NotificationClosed', (id: number) => open.get(id)?.('close')),
      bus.listen(SERVICE, 'ActionInvoked', (id: number, action: string) =>
        open.get(id)?.(action === CLICK ? 'click' : Number(action)),
      ),
    ])
    return { bus, readsMarkup: capabilities.includes('body-markup') }
  } catch (error) {
    bus.close()
    throw error
  }
}

/** There is nothing left to close. */
const gone = () => {}
