import { EventEmitter } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/fakeIpc'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../../lib/base/files/fileQueue'
import { createJobSettings } from '../../lib/browser/jobs/jobSettings'
import { browserJobsFeature } from './browserJobs'

test('jobs are taken only while switched on, signed in and awake', async () => {
  const file = join(temporaryFolder(), 'jobs.json')
  writeFileSync(file, '{"enabled": tr')
  const person = { id: '' }
  const openSettings = () => createJobSettings({ file, ...createFileQueue(), whoIsIn: async () => person.id })
  const settings = openSettings()
  const { bridge, tarquen } = fakeBridge()
  const power = new EventEmitter()
  const auth = { token: '' }
  const state = { running: false, unavailable: false, job: null }
  const { syncMacBrowserJobs } = browserJobsFeature({
    bridge,
    isTrustedSender: () => true,
    jobs: {
      status: () => state,
      start: () => void Object.assign(state, { running: true }),
      stop: async () => void Object.assign(state, { running: false }),
      stopJob: () => false,
    },
    jobWindow: { showSignIn: vi.fn(), isBusy: vi.fn() },
    browser: { call: vi.fn() },
    settings,
    getAuth: async () => auth,
    power,
    logTelemetry: () => {},
  })

  expect(await tarquen.macBrowserJobsGet()).toMatchObject({ enabled: false })
  const id = await settings.desktopId()
  expect(await tarquen.macBrowserJobsSet(true)).toMatchObject({
    enabled: true,
    signedIn: false,
    running: false,
  })
  expect(await openSettings().desktopId()).toBe(id)

  auth.token = 'token'
  power.emit('suspend')
  await syncMacBrowserJobs()
  expect(state.running).toBe(false)
  power.emit('resume')
  await expect.poll(() => state.running).toBe(true)

  person.id = 'ann'
  expect(await tarquen.macBrowserJobsGet()).toMatchObject({ enabled: true })
  person.id = 'ben'
  await syncMacBrowserJobs()
  expect(await tarquen.macBrowserJobsGet()).toMatchObject({ enabled: false, running: false })
  person.id = 'ann'
  expect(await tarquen.macBrowserJobsSet(false)).toMatchObject({ running: false })
})
