import { useEffect } from 'react'
import { useStore } from 'zustand'
import { decodedPart } from '../../../lib/base/text/webAddress'
import type { Result } from '../../../types'
import { showNotice, useWorkbench } from '../../frame'
import type { ScreenCallbacks } from '../screen/screenHost'
import { appsModelOf } from './appList'
import { screenKey } from './appsModel'

/** The last read state of an app's screen. */
export function useShownScreen(slug: string, projectPath = '') {
  const model = appsModelOf(useWorkbench())
  return {
    answer: useStore(model.state, ({ screens }) => screens[screenKey(projectPath, slug)]),
    refresh: () => model.readScreen(projectPath, slug),
  }
}

/** Reads an app's screen, and again whenever one of its forms has changed the data behind it. */
export function useAppScreen(slug: string, projectPath?: string) {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const { answer, refresh } = useShownScreen(slug, projectPath)
  useEffect(() => {
    void appsModelOf(workbench).readScreen(projectPath ?? '', slug, { isUnasked: true })
  }, [workbench, slug, projectPath])

  async function thenRefresh<Done extends Result>(done: Done): Promise<Done> {
    if (done.ok) await refresh()
    return done
  }

  const callbacks = {
    formsKeptAs: `${projectPath ?? ''}:${slug}`,
    onRefresh: () => void refresh(),
    async onEmail(address) {
      if (await bridge.openExternal(`mailto:${address}`).catch(() => false)) return
      const [to = ''] = address.split('?')
      showNotice(
        workbench,
        'No mail program opened',
        `Write to ${decodedPart(to) ?? to} from wherever you have your mail.`,
      )
    },
    onMutate: change => bridge.crmMutate({ ...change, projectPath }).then(thenRefresh),
    async onMakeView(request) {
      const { count, ...made } = await bridge.crmMakeView({ request, projectPath }).then(thenRefresh)
      return { ...made, count: count ?? undefined }
    },
  } satisfies ScreenCallbacks
  return { answer, callbacks }
}
