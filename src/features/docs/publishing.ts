import type { MainBridge } from '../../../bridge/main'
import { answerOrRefuse } from '../../lib/base/answers'
import { createPublishDoc, type PublishNeeds } from '../../lib/docs/publish/publishDoc'
import { createPublishedPages } from '../../lib/docs/publish/publishedPages'

export function publishingFeature({ bridge, ...needs }: PublishNeeds & { bridge: MainBridge }) {
  const publishDoc = createPublishDoc(needs)
  const pages = createPublishedPages(needs)
  let running: Promise<unknown> = Promise.resolve()

  function noted<Answer>(answer: Promise<Answer>): Promise<Answer> {
    running = Promise.allSettled([running, answer]).then(() => {})
    return answer
  }

  bridge.handle('publishDoc', request => noted(answerOrRefuse(() => publishDoc(request), 'publish failed')))
  bridge.handle('getPublishedPage', ({ sourcePath }) =>
    answerOrRefuse(() => pages.page(sourcePath), 'could not look for the page'),
  )
  bridge.handle('updatePublishedDoc', request =>
    noted(answerOrRefuse(() => pages.update(request), 'update failed')),
  )
  bridge.handle('getDocAnalytics', ({ sourcePath }) =>
    answerOrRefuse(() => pages.analytics(sourcePath), 'could not load analytics'),
  )
  bridge.handle('getDocSource', ({ sourcePath, acknowledge }) =>
    answerOrRefuse(
      async () => (acknowledge ? pages.acknowledge(sourcePath, acknowledge) : pages.source(sourcePath)),
      'could not load source',
    ),
  )

  /** Settles once all that was changed on the web so far is noted here. */
  return { allNoted: () => running }
}
