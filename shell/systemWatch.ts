import { pollWhileAttended } from './attendedPoll'
import type { Engine } from './browser/engine'
import type { ProtocolSession } from './browser/protocolPipe'

const READ_EVERY_MS = 2000

/**
 * Reads what the system shows to every page, such as its colours and displays: at once from the page that stands
 * first, since the application waits for it. A page that never paints isn't told when they change, so it is asked
 * again while the browser runs.
 */
export async function watchSystem(
  engine: Engine,
  read: (page: ProtocolSession) => Promise<void>,
): Promise<void> {
  const readAgain = () => engine.hiddenPage().then(read)
  // The first page may still be loading, and its answer is lost then.
  await engine.firstPage.then(read).catch(readAgain)
  // The browser may be going at this very moment.
  const stop = pollWhileAttended(() => readAgain().catch(() => {}), READ_EVERY_MS)
  void engine.closed.then(stop)
}
