import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { pindrellProjectPage } from '../../../../src/lib/apps/whiteboard/pageNames'
import { fakePindrell } from '../../pindrell/fakePindrell'
import { startHostedBoardSite } from '../../pindrell/hostedSite'
import type { DemoArea } from '../area'

const BEDS = `<!doctype html>
<body style="font: 14px system-ui; margin: 16px"><h3 style="margin: 0 0 12px">Beds this spring</h3>
${['Broad beans', 'Kale', 'Still empty'].map(bed => `<p style="margin: 8px 0; padding: 12px; background: #e6f0dc; border-radius: 6px">${bed}</p>`).join('\n')}`

export const demo: DemoArea = {
  lay({ home, write }) {
    const page = join('Whiteboard', pindrellProjectPage(join(realpathSync(home), 'garden')))
    write(join(page, 'Beds.html'), BEDS)
    write(join(page, '.ink.json'), [
      { kind: 'arrow', points: [200, 310, 170, 222], by: 'agent' },
      { kind: 'note', points: [150, 332], text: 'Leeks here?', by: 'agent' },
    ])
  },
  start: async ({ fakes }) => ({
    ...(await fakePindrell(join(fakes, 'pindrell'))).env,
    ...(await startHostedBoardSite()).env,
  }),
}
