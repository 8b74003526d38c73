/** Prints where the batch stands: the whole status packet, or one page for the person who decides. */
import { resolve } from 'node:path'
import { renderBrief } from '../src/lib/companyShape/brief/renderBrief'
import { buildCompanyShapeStatus } from '../src/lib/companyShape/packet/buildStatus'
import { runScript } from './lib/runScript'

const USAGE = `Usage: scripts/company-shape-status [--brief] [--project <path>]

Prints the company-shape status packet as JSON by default.
Use --brief for the compact operator decision view.`

runScript({ strict: false }, async ({ args }) => {
  if (args.includes('--help') || args.includes('-h')) return void console.log(USAGE)
  const root = resolve((args.includes('--project') && args[args.indexOf('--project') + 1]) || '.')
  const packet = await buildCompanyShapeStatus(root)
  console.log(args.includes('--brief') ? renderBrief(packet, root) : JSON.stringify(packet, null, 2))
})
