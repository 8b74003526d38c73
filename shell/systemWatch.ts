import { pollWhileAttended } from './attendedPoll'
import type { Engine } from './browser/engine'
import type { ProtocolSession } from './browser/protocolPipe'

const READ_EVERY_MS = 2000

/**
 * Reads what the system tells every page, such as its colours and displays. The first time it asks the first page that
 * exists, since the application waits for the answer. Later it asks the hidden page again and again, because a page
 * that never paints isn't told of changes.
 */
export async function watchSystem(
  engine: Engine,
  read: (page: ProtocolSession) => Promise<void>,
): Promise<void> {
  const readAgain = () => engine.hiddenPage().then(read)
  // If the first page is still loading, its answer is lost.
  await engine.firstPage.then(read).catch(readAgain)
  // If this fails, the browser may just be ending.
  const stop = pollWhileAttended(() => readAgain().catch(() => {}), READ_EVERY_MS)
  void engine.closed.then(stop)
}
