/** `design-review [--root <folder>] [--json] [--soft] [--no-receipt]`: fails when a critical rule of design is broken. */
import { dirname, relative, resolve } from 'node:path'
import { isoFileStamp } from '../src/lib/base/text/timeTexts'
import { type DesignReview, reviewDesign } from '../src/lib/pains/productScore/designReview/reviewDesign'
import { designReviewText } from '../src/lib/pains/productScore/designReview/reviewText'
import { mkdir, writeFileAtomic } from '../src/lib/projects/ownFiles'
import { runScript } from './lib/runScript'

runScript({ strict: false }, async ({ args }) => {
  const cwd = process.cwd()
  const root = args.includes('--root') ? args[args.indexOf('--root') + 1] : undefined
  const review = await reviewDesign({ cwd, root })
  // The review is printed even if its receipt can't be written.
  const receiptPath = args.includes('--no-receipt')
    ? undefined
    : await writeReviewReceipt(review).catch(() => undefined)
  console.log(
    args.includes('--json')
      ? JSON.stringify({ ...review, receiptPath }, null, 2)
      : designReviewText(review, receiptPath && relative(cwd, receiptPath)),
  )
  return review.ok || args.includes('--soft') ? 0 : 1
})

async function writeReviewReceipt(review: DesignReview): Promise<string> {
  const receiptPath = resolve(`nuvro/runs/design-review-${isoFileStamp(new Date(review.ts))}.json`)
  await mkdir(dirname(receiptPath), { recursive: true })
  await writeFileAtomic(receiptPath, JSON.stringify({ ...review, receiptPath }, null, 2))
  return receiptPath
}
