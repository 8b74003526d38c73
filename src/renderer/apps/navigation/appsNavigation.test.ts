import { expect, test } from 'vitest'
import { createAppsNavigation } from './appsNavigation'

test('a project opens closed on its last app, and choices are saved one after the other', async () => {
  const saves: { slug: unknown; done: () => void }[] = []
  const { enter, navigate } = createAppsNavigation({
    getAppsNavigation: async () => ({ active: true, slug: 'calendar' }),
    saveAppsNavigation: (_, { slug }) =>
      new Promise(resolve => saves.push({ slug, done: () => resolve(undefined) })),
  })
  expect(await enter('/site')).toEqual({ active: false, slug: 'calendar' })
  navigate('/site', true)
  navigate('/site', true, 'inbox')
  expect(await enter('/site')).toEqual({ active: true, slug: 'inbox' })
  await expect.poll(() => saves).toMatchObject([{ slug: 'calendar' }])
  saves[0]!.done()
  await expect.poll(() => saves).toMatchObject([{ slug: 'calendar' }, { slug: 'inbox' }])
})
