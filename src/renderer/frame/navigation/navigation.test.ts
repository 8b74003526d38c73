import { describe, expect, test } from 'vitest'
import { createNavigation, nowhere } from './navigation'

function walk(...threadIds: string[]) {
  const navigation = createNavigation({ ...nowhere, threadId: 'start' })
  for (const threadId of threadIds) navigation.go({ threadId })
  const { getState } = navigation.state
  return {
    ...navigation,
    at: () => getState().place.threadId,
    trail: () => {
      const { back, place, forward } = getState()
      return [...back, place, ...forward].map(({ threadId }) => threadId)
    },
  }
}

describe('back and forward', () => {
  test('lead through the places in their order, until the person goes elsewhere', () => {
    const { at, go, goBack, goForward, trail } = walk('a', 'b')
    goBack()
    goBack()
    goBack()
    expect(at()).toBe('start')
    goForward()
    expect(at()).toBe('a')
    expect(trail()).toEqual(['start', 'a', 'b'])
    go({ threadId: 'c' })
    expect(trail()).toEqual(['start', 'a', 'c'])
  })

  test('a step to the same place counts for nothing, and the next one counts', () => {
    const { go, goBack, trail } = walk('a')
    go({ threadId: 'a' })
    goBack()
    go({ threadId: 'start' })
    expect(trail()).toEqual(['start', 'a'])
    go({ threadId: 'b' })
    expect(trail()).toEqual(['start', 'b'])
  })

  test('remember forty places', () => {
    const { at, goBack } = walk(...Array.from({ length: 41 }, (_, number) => `${number + 1}`))
    for (let presses = 0; presses < 41; presses++) goBack()
    expect(at()).toBe('1')
  })

  test('skip what was passed without a trace or is gone', () => {
    const { at, forget, go, goBack, trail } = walk('a', 'b', 'a')
    forget(({ threadId }) => threadId === 'b')
    expect(trail()).toEqual(['start', 'a'])
    go({ threadId: 'start' }, { leavesTrace: false })
    expect(trail()).toEqual(['start'])
    goBack()
    expect(at()).toBe('start')
  })
})
