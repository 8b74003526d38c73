import { expect, test } from 'vitest'
import type { AppDescriptor, Result } from '../../../types'
import { createAppsModel } from './appsModel'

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
