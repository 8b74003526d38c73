import { failures } from './answers'
import { startFakeBackend } from './server'

const backend = await startFakeBackend({
  port: Number(process.argv[2]) || 4170,
  onRequest({ route, query, body }) {
    console.log(route, query.toString(), JSON.stringify(body))
    const failure = failures[query.get('failure') as keyof typeof failures]
    if (route === 'GET /fake/next' && failure) backend.next(query.get('route') ?? '', failure)
  },
})
console.log(`export TARQUEN_BACKEND_URL=${backend.url} TARQUEN_APP_URL=${backend.url}`)
