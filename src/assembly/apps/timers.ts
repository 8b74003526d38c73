/** The two apps that keep time without a window: Clock and Divuved 99. */
import { join } from 'node:path'
import { app, globalShortcut, Menu, Notification, powerMonitor, Tray } from '../../../shell'
import { registerClockDesktop } from '../../features/apps/clock'
import { createDivuved99Request } from '../../features/apps/divuved/openRequest'
import { registerDivuved99Ipc } from '../../features/apps/divuved/requests'
import { registerDivuved99Tray } from '../../features/apps/divuved/tray'
import { defaultConfigPath } from '../../lib/apps/divuved/config'
import { createDivuved99, defaultLogPath } from '../../lib/apps/divuved/sessionLog'
import { createDivuved99Sync } from '../../lib/apps/divuved/sync'
import type { Areas } from '..'

export function assembleTimers({ docs, launch, productCli, security, windows }: Areas): void {
  const { env, home, invisible, platform } = launch
  const { bridge, isTrustedSender } = security

  const file = join(app.getPath('userData'), 'clock-v1.json')
  registerClockDesktop({ bridge, isTrustedSender, file, app, powerMonitor, Notification })

  const configPath = defaultConfigPath(home, env)
  const log = createDivuved99({ logPath: defaultLogPath(home, env) })
  const sync = createDivuved99Sync({ configPath, spawnNuvroCliAsync: productCli.nuvroCli.spawnNuvroCliAsync })
  registerDivuved99Ipc({ bridge, isTrustedSender, log, sync })
  registerDivuved99Tray({
    platform,
    isHidden: invisible.isHidden(),
    app,
    Tray,
    Menu,
    Notification,
    globalShortcut,
    log,
    sync,
    configPath,
    changeMarkdown: docs.store.changeMarkdown,
    openDivuved99: createDivuved99Request({ bridge, windows }),
  })
}
