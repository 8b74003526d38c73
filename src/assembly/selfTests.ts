/** The built-in self-tests. Loaded before the first window, but only if the environment asks for one. */
import { app, clipboard } from '../../shell'
import { MOCK_KEYCHAIN } from '../lib/application/startup/browserSwitches'
import { isSelfTestOn } from '../lib/application/startup/selfTest'
import { createDispatch } from '../lib/selfTests/frame/dispatch'
import { recordRefreshInterruptedSmokeKill } from '../lib/selfTests/killRecord'
import type { EarlyAreas } from '.'

export function assembleSelfTests({ application, launch, windows }: EarlyAreas): void {
  const { appPath, dataFolder, env } = launch
  if (isSelfTestOn(env, 'KEYCHAIN_GUARD')) app.prependOnceListener('ready', () => answerKeychainGuard(env))
  application.requests.stopWitnesses.push(handle => recordRefreshInterruptedSmokeKill(env, handle))
  windows.accompany({
    opened: createDispatch({
      env,
      appPath,
      dataFolder,
      readClipboard: clipboard.readText,
      // Waits, as exiting would cut off a long line that a pipe hasn't accepted yet.
      printLine: line => new Promise(printed => process.stdout.write(`${line}\n`, () => printed())),
      exit: app.exit,
    }),
  })
}

function answerKeychainGuard(env: NodeJS.ProcessEnv): void {
  const ok = app.commandLine.hasSwitch(MOCK_KEYCHAIN)
  const allowRealKeychain = env.TARQUEN_ALLOW_MAC_KEYCHAIN === '1'
  console.log(
    JSON.stringify({ ok, smoke: 'keychain-guard-smoke', hasMockKeychainSwitch: ok, allowRealKeychain }),
  )
  app.exit(ok ? 0 : 1)
}
