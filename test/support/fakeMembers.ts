import type { Page } from 'playwright-core'
import type { Bridge } from '../../bridge/page'

/**
 * Answers some of the bridge's calls in the page itself, for screens that are opened from now on. The function runs in
 * the page. `tarquen` is frozen, so the window's workbench gets a copy of it, and is found in React's tree.
 */
export const fakeMembers = (
  page: Page,
  members: (tarquen: Bridge) => object | Promise<object>,
): Promise<void> =>
  page.evaluate(`(async () => {
    const root = document.getElementById('root')
    let node = root[Object.keys(root).find(key => key.startsWith('__reactContainer'))].stateNode.current
    while (!node.memoizedProps?.value?.bridge) node = node.child
    const workbench = node.memoizedProps.value
    workbench.bridge = { ...workbench.bridge, ...(await (${members})(window.tarquen)) }
  })()`)
