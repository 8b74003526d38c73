import { expect, test } from 'vitest'
import type { AppDescriptor, AppExperience, Result } from '../../../types'
import { createAppsModel, screenKey } from './appsModel'

const app = (name: string, slug = name) => ({ name, slug }) as AppDescriptor

test('only the latest list counts, a failure keeps the apps, and a new app outlives an earlier read', async () => {
  const answers: ((answer: Result<{ apps: AppDescriptor[] }>) => void)[] = []
  const { state, readList, created } = createAppsModel({
    listApps: () => new Promise(answer => answers.push(answer)),
    getAppExperience: async () => ({ ok: true, experience: null }),
  })
  const shown = () => state.getState().lists['/garden']

  const reads = [readList('/garden'), readList('/garden')]
  answers[1]!({ ok: true, apps: [app('b'), app('c')] })
  answers[0]!({ ok: true, apps: [app('late')] })
  await Promise.all(reads)

  const failing = readList('/garden')
  answers[2]!({ ok: false, apps: [], error: 'No disk.' })
  await failing
  expect(shown()).toEqual({ apps: [app('b'), app('c')], message: 'No disk.' })

  const early = readList('/garden')
  created('/garden', app('a', 'c'))
  answers[3]!({ ok: true, apps: [] })
  await early
  expect(shown()).toEqual({ apps: [app('a', 'c'), app('b')] })
})

test('opening an app again keeps the screen in which the person is, unless there is news', async () => {
  let text = '8 contacts'
  const { state, readScreen } = createAppsModel({
    listApps: async () => ({ ok: true, apps: [] }),
    getAppExperience: async () => ({
      ok: true,
      experience: { entry: [{ type: 'note', text }], details: {} } as AppExperience,
    }),
  })
  async function read(isUnasked: boolean) {
    await readScreen('/garden', 'crm', { isUnasked })
    return state.getState().screens[screenKey('/garden', 'crm')]?.experience
  }

  const first = await read(true)
  expect(await read(true)).toBe(first)
  expect(await read(false)).not.toBe(first)
  text = '9 contacts'
  expect(await read(true)).toMatchObject({ entry: [{ text }] })
})
