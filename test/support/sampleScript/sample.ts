/** A script that does what its arguments say, for trying and measuring the frame. */
import { runScript } from '../../../scripts/lib/runScript'

runScript(
  { options: { print: { type: 'string' }, wait: { type: 'string' }, chip: { type: 'boolean' } } },
  async ({ values, machine, catchStop }) => {
    if (values.chip) console.log(await machine.chip())
    if (values.wait) {
      const stop = values.wait === 'tidily' ? catchStop() : undefined
      setInterval(() => {}, 1000)
      console.log('waiting')
      await new Promise(stopped => stop?.addEventListener('abort', stopped))
      console.log('tidied up')
    }
    if (values.print) {
      console.error('printing')
      console.log('x'.repeat(Number(values.print)))
      return 3
    }
  },
)
