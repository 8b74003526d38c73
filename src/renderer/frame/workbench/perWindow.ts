import type { Workbench } from './workbench'

/**
 * An area's store, made when it is first asked for and kept for the life of the window:
 *
 *     export const accountOf = perWindow(({ bridge }) => createAccount(bridge))
 *     const account = accountOf(useWorkbench())
 */
export function perWindow<Store>(create: (workbench: Workbench) => Store): (workbench: Workbench) => Store {
  const made = new WeakMap<Workbench, Store>()
  return workbench => {
    if (!made.has(workbench)) made.set(workbench, create(workbench))
    return made.get(workbench)!
  }
}
