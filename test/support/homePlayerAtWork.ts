import { join } from 'node:path'
import { expect, onTestFinished } from 'vitest'
import { createHomePlayer, type HomePlayerOptions } from '../../src/lib/homePlayer/homePlayer'
import type { HomePlayerStatus } from '../../src/types'
import { startHomeStandIns } from '../fakes/homePlayer/standIns'
import { temporaryFolder } from './temporaryFolder'

/** For conditions that wait for several programs to start and end. */
export const PATIENT = { timeout: 30_000, interval: 20 }

/** The stand-ins for `uv`, the model's host and the helper, for the running test. */
export async function fakeHomePlayer() {
  const standIns = await startHomeStandIns(temporaryFolder())
  onTestFinished(standIns.close)
  return standIns
}

/** A real player on a Mac that has nothing of it yet. */
export async function playerAtWork(options: Partial<HomePlayerOptions> = {}) {
  const olni = await fakeHomePlayer()
  const runtimeDir = join(temporaryFolder(), 'home-player')
  const statuses: HomePlayerStatus[] = []

  /** Like the next start of the application. */
  function newPlayer() {
    const made = createHomePlayer({
      machine: { platform: 'darwin', arch: 'arm64' },
      runtimeDir,
      scriptPath: olni.scriptPath,
      revision: olni.env.TARQUEN_HOME_MODEL_REVISION,
      env: olni.env,
      onStatus: status => void statuses.push(status),
      ...options,
    })
    onTestFinished(async () => void (await Promise.all([made.cancel(), made.stopWarm()])))
    return made
  }
  const player = newPlayer()

  /** Taps the card's button and waits for the end. */
  async function setUp(): Promise<HomePlayerStatus> {
    const isRunning = ({ state, refreshing }: HomePlayerStatus) =>
      state === 'downloading' || refreshing === true
    await player.sign()
    await expect.poll(async () => isRunning(await player.status()), PATIENT).toBe(false)
    return player.status()
  }

  return { ...olni, player, newPlayer, runtimeDir, statuses, setUp }
}

export async function readyPlayer(options?: Partial<HomePlayerOptions>) {
  const atWork = await playerAtWork(options)
  expect(await atWork.setUp()).toMatchObject({ state: 'ready' })
  return atWork
}
