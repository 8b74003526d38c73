/** What has to stand before the first test of the running application: its build, and a screen that nobody sees. */
import { existsSync } from 'node:fs'
import { setUpForTests } from './setUp.mjs'
import { installSystemPackages } from './systemPackages.mjs'

const programs = ['Xvfb', 'openbox', 'xdotool']

export async function setup() {
  process.env.TARQUEN_TESTED_APP = await setUpForTests()
  if (process.platform !== 'linux' || programs.every(name => existsSync(`/usr/bin/${name}`))) return
  if (installSystemPackages(programs.map(name => name.toLowerCase()))) return
  throw new Error(`The tests show their windows on a screen of their own: install ${programs.join(', ')}.`)
}
