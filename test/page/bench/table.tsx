/** Runs in a page: a table of 5,000 rows is sorted by each column, and scrolled through. */
import { flushSync } from 'react-dom'
import { showScreen } from '../screen'

async function timed(change: () => void): Promise<number> {
  await new Promise(requestAnimationFrame)
  const start = performance.now()
  flushSync(change)
  document.body.getBoundingClientRect()
  return performance.now() - start
}

async function measureTable() {
  showScreen({ canAct: true })
  const grid = document.querySelector('.apps-table-grid')!
  const headers = Array.from(grid.querySelectorAll<HTMLElement>('th button'))
  const sorts: number[] = []
  const scrolls: number[] = []
  for (const header of [...headers, ...headers]) sorts.push(await timed(() => header.click()))
  for (let step = 0; step < 60; step++)
    scrolls.push(
      await timed(() => {
        grid.scrollTop += 400
        grid.dispatchEvent(new Event('scroll'))
      }),
    )
  return { sorts, scrolls }
}

Object.assign(window, { measureTable })
