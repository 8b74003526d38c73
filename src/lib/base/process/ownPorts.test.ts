import { expect, test } from 'vitest'
import { portsInTable } from './ownPorts'

const row = (port: string, state: string, user: number) =>
  `   0: 0100007F:${port} 00000000:0000 ${state} 00000000:00000000 00:00000000 00000000  ${user}        0 3138 1`

test("a port counts when the person's processes listen there and nobody else's do", () => {
  const table = [
    '  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode',
    row('1E61', '0A', 501),
    row('1E62', '0A', 0),
    row('1E63', '01', 501),
    row('1E64', '0A', 501),
    row('1E64', '0A', 0),
  ]
  expect([...portsInTable(table.join('\n'), 501)]).toEqual([7777])
})
