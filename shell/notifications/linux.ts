/** Notifications through the desktop's own service, which supports buttons and needs no window. */
import { app } from '../app'
import { connectBus } from '../system/dbus'
import type { NotificationOptions, Outcome, ShownNotice } from '.'

const SERVICE = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
}
/** The service's name for a click on the notification itself. */
const CLICK = 'default'
const AS_LONG_AS_USUAL = -1

/** The notifications currently shown, by the service's id. */
const open = new Map<number, (outcome: Outcome) => void>()
let connection: ReturnType<typeof connect> | undefined

export async function showOnDesktop(options: NotificationOptions): Promise<ShownNotice> {
  try {
    connection ??= connect()
    return await show(await connection, options)
  } catch (error) {
    // The next notification connects again: the service may only have been starting.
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
    // Some desktops keep showing a notification after a click.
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

/** Ignores the error: there is nothing left to close. */
const gone = () => {}
