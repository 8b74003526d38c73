/** A Linux desktop's message bus of the test's own, which starts no service by itself. */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { startBound } from './boundProcess'

/** Its services keep all their files in `folder`. */
export async function openPrivateBus(folder: string) {
  const address = `unix:path=${folder}/bus`
  const own = { HOME: folder, XDG_DATA_HOME: join(folder, 'data'), XDG_RUNTIME_DIR: folder }
  const services: ChildProcess[] = []

  function startService(program: string, ...args: string[]) {
    const env = { ...process.env, ...own, DBUS_SESSION_BUS_ADDRESS: address }
    const service = startBound(program, args, { stdio: ['pipe', 'pipe', 'ignore'], env })
    services.push(service)
    return service
  }

  const rules =
    '<policy context="default"><allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy>'
  writeFileSync(join(folder, 'bus.conf'), `<busconfig><listen>${address}</listen>${rules}</busconfig>`)
  await once(
    startService('dbus-daemon', `--config-file=${folder}/bus.conf`, '--print-address').stdout!,
    'data',
  )

  return {
    address,
    startService,
    startKeyring: () =>
      void startService(
        'gnome-keyring-daemon',
        '--foreground',
        '--unlock',
        '--components=secrets',
      ).stdin!.end('word'),
    close(): void {
      for (const service of services) service.kill('SIGKILL')
    },
  }
}
