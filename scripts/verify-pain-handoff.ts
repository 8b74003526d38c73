/** `verify-pain-handoff <handoff id>`: prints how the logs judge that handoff now. Status 0 only when it is proven. */
import { readingPainFinder } from './lib/readingPainFinder'
import { runScript } from './lib/runScript'

runScript({ allowPositionals: true }, async context => {
  const [id] = context.positionals
  if (!id) throw new Error('Usage: verify-pain-handoff <handoff id>')
  const verdict = await readingPainFinder(context).verifyHandoff(id)
  console.log(JSON.stringify(verdict, null, 2))
  return verdict.ok ? 0 : 1
})
