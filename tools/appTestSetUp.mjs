/** Prepares the tests of the running application: its build, and a screen that nobody sees. */
import { existsSync } from 'node:fs'
import { importSource } from './importSource.mjs'
import { SCREEN_PROGRAMS, setUpForTests } from './setUp.mjs'
import { installSystemPackages } from './systemPackages.mjs'

/**
 * The programs that tests need, each with its package. The later ones are a desktop's services, for the tests of the
 * shell.
 */
const packages = {
  ...SCREEN_PROGRAMS,
  xprop: 'x11-utils',
  'dbus-daemon': 'dbus-daemon',
  dunst: 'dunst',
  gio: 'libglib2.0-bin',
  'gnome-keyring-daemon': 'gnome-keyring',
  'secret-tool': 'libsecret-tools',
}
const programs = Object.keys(packages)

export async function setup() {
  process.env.TARQUEN_TESTED_APP = await setUpForTests()
  const isReady = process.platform !== 'linux' || programs.every(name => existsSync(`/usr/bin/${name}`))
  if (!isReady && !installSystemPackages(Object.values(packages)))
    throw new Error(`The tests show their windows on a screen of their own: install ${programs.join(', ')}.`)
  const { makeUsedProfile } = await importSource('test/support/usedProfile.ts')
  await makeUsedProfile()
}
