import { startFakeSite } from '../../site'
import type { DemoArea } from '../area'
import { OWN_FOLDER } from '../ownFolder'

/** Bookmarks outlive a start, so the site keeps its port. */
const PORT = 47_613

export const demo: DemoArea = {
  lay({ write, now }) {
    const pages = { '': 'Seed library', beans: 'Broad beans', kale: 'Kale' }
    write(
      `${OWN_FOLDER}/browser-bookmarks.json`,
      Object.entries(pages).map(([path, title]) => ({
        url: `http://127.0.0.1:${PORT}/${path}`,
        title,
        ts: now,
      })),
    )
  },
  async start() {
    // Where the port is taken, another demo serves the same site.
    await startFakeSite({ port: PORT }).catch(() => {})
    return {}
  },
}
