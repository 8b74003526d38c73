import { afterEach, expect, test, vi } from 'vitest'
import { restCaret } from './restingCaret'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('the caret stands still when nobody has typed for a while, and blinks again with the next key', () => {
  vi.useFakeTimers()
  const styles = new Map<string, string>()
  const style = {
    setProperty: (name: string, value: string) => styles.set(name, value),
    removeProperty: (name: string) => styles.delete(name),
  }
  const page = new EventTarget()
  vi.stubGlobal('document', { documentElement: { style } })
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  restCaret()

  vi.advanceTimersByTime(9000)
  page.dispatchEvent(new Event('keydown'))
  vi.advanceTimersByTime(9000)
  expect([...styles]).toEqual([])
  vi.advanceTimersByTime(2000)
  expect([...styles]).toEqual([['caret-animation', 'manual']])
  page.dispatchEvent(new Event('keydown'))
  expect([...styles]).toEqual([])
})
