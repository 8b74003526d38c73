import { outputOf } from '../command'
import { startMacHelper } from '../system/macHelper'
import type { PowerSystem } from '.'

export const watch: PowerSystem['watch'] = async tell => startMacHelper(SCRIPT, tell)

export const idleMs: PowerSystem['idleMs'] = async () => {
  const devices = await outputOf({ program: 'ioreg', args: ['-r', '-c', 'IOHIDSystem', '-d', '1'] })
  const nanoseconds = /"HIDIdleTime" = (\d+)/.exec(devices)?.[1]
  if (!nanoseconds) throw new Error('The system names no idle time.')
  return Number(nanoseconds) / 1e6
}

const SCRIPT = `
const workspace = $.NSWorkspace.sharedWorkspace.notificationCenter
observe(workspace, 'NSWorkspaceWillSleepNotification', () => tell('suspend'))
observe(workspace, 'NSWorkspaceDidWakeNotification', () => tell('resume'))
const everybody = $.NSDistributedNotificationCenter.defaultCenter
observe(everybody, 'com.apple.screenIsLocked', () => tell('lock-screen'))
observe(everybody, 'com.apple.screenIsUnlocked', () => tell('unlock-screen'))`
