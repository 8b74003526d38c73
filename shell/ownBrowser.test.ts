import { rmSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../test/support/temporaryFolder'
import { keepBrowser, ownBrowser } from './ownBrowser'

test.runIf(process.platform === 'linux')(
  'the browser that holds the person’s sign-ins stays when another one is installed',
  () => {
    const [userData, first, second] = [temporaryFolder(), temporaryFolder(), temporaryFolder()]
    vi.stubEnv('TARQUEN_BROWSER_BIN', '')
    vi.stubEnv('PATH', second + delimiter + first)
    onTestFinished(() => void vi.unstubAllEnvs())
    const install = (file: string) => writeFileSync(file, '#!/bin/sh\n', { mode: 0o755 })
    const [chrome, chromium] = [join(first, 'google-chrome'), join(second, 'chromium')]

    install(chrome)
    keepBrowser(userData)
    install(chromium)
    expect(ownBrowser(userData)).toBe(chrome)
    rmSync(chrome)
    expect(ownBrowser(userData)).toBe(chromium)
  },
)
