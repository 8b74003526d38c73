import { expect, test, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { Workbench } from '../frame'
import { localWorldOf } from './useLocalWorld'

vi.mock('../account/accountOf', () => ({ accountOf: () => ({ state: createStore(() => ({})) }) }))

test.each([true, false])('a journey keeps the world where it was opened (docked: %s)', docked => {
  const list = ['garden', 'orchard'].map(id => ({ id, path: `/${id}`, kind: 'local' }))
  const places = createStore(() => ({ place: { mainView: 'apps', projectId: 'garden' } }))
  const go = (change: object) => places.setState(({ place }) => ({ place: { ...place, ...change } }))
  const world = localWorldOf({
    navigation: { state: places, go },
    projects: { state: createStore(() => ({ list })), find: (id: string) => list.find(one => one.id === id) },
  } as unknown as Workbench)

  world.openWorld({ docked })
  world.closeWorld()
  world.travelTo('orchard')
  expect(world.state.getState().localWorldProject).toMatchObject({ project: { id: 'orchard' }, docked })
})
