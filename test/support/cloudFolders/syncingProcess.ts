/** Syncs one folder again and again until it is killed, and prints each step. Some answers get lost on their way. */
import { createCloudFolder } from '../../../src/lib/cloudFolders/engine/cloudFolder'
import { binding, localNeeds, personalApi } from './localNeeds'

const [home = '', root = '', url = '', token = ''] = process.argv.slice(2)
const call = personalApi(url, token)
const { sync } = createCloudFolder({
  local: localNeeds(home),
  async api(...request) {
    const answer = await call(...request)
    if (Math.random() < 0.03) throw new Error('The answer got lost.')
    return answer
  },
  onProgress: ({ step }) => console.log(step),
})
for (;;) await sync({ root, binding, allowManyDeletes: true })
