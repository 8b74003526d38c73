import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import { followTimeZone } from './timeZone'

test.each([
  ['looks for the zone again', undefined, 1],
  ['keeps a zone that was chosen for it', 'Asia/Tokyo', 0],
])('after a sleep the process %s', (_, TZ, expected) => {
  let looks = 0
  // Node.js itself looks when TZ is taken out of its environment.
  const env = new Proxy<NodeJS.ProcessEnv>(TZ ? { TZ } : {}, {
    deleteProperty(target, name) {
      if (name === 'TZ') looks++
      return Reflect.deleteProperty(target, name)
    },
  })
  const powerMonitor = new EventEmitter()
  followTimeZone({ env, powerMonitor })
  powerMonitor.emit('resume')
  expect(looks).toBe(expected)
})
