import { expect, test } from 'vitest'
import { type MacBrowserJobsEvent, macBrowserJobsReducer } from '../browser/jobs/macBrowserJobs'
import { computerUseRequestsReducer } from '../computerUse/computerUseRequests'
import {
  atRest,
  refreshResultReducer,
  runResultReducer,
  statusActionReducer,
  type ViewState,
} from './requests'

test('an error stays until the next call, and a call that is over changes nothing', () => {
  let state = statusActionReducer(atRest, { type: 'begin', id: 1 })
  state = statusActionReducer(state, { type: 'failure', id: 1, message: 'No.' })
  expect(state).toMatchObject({ isBusy: true, error: 'No.' })
  state = statusActionReducer(state, { type: 'finish', id: 1 })
  expect(state).toMatchObject({ isBusy: false, error: 'No.' })
  expect(statusActionReducer(state, { type: 'failure', id: 1, message: 'Late.' })).toBe(state)
  expect(statusActionReducer(state, { type: 'begin', id: 2 }).error).toBe('')
})

test('a run keeps its last result, a refresh does not, and neither takes a late one', () => {
  const known: ViewState<string> = { view: 'ready', value: 'old', ids: [] }
  expect(runResultReducer(known, { type: 'begin', id: 1 }).value).toBe('old')
  expect(refreshResultReducer(known, { type: 'begin', id: 1 }).value).toBeUndefined()
  expect(runResultReducer(known, { type: 'result', id: 1, value: 'late' })).toBe(known)
})

test('only the end of its own request frees a switch', () => {
  const events: MacBrowserJobsEvent[] = [
    { type: 'begin', id: 1, changing: true },
    { type: 'begin', id: 2, changing: false },
    { type: 'finish', id: 2, changing: false },
  ]
  const jobs = events.reduce(macBrowserJobsReducer, atRest)
  expect(jobs.isBusy).toBe(true)
  expect(macBrowserJobsReducer(jobs, { type: 'finish', id: 1, changing: true }).isBusy).toBe(false)

  const both = { isBusy: true, error: '', ids: [1, 2] }
  expect(computerUseRequestsReducer(both, { type: 'finish', id: 2, toggle: false }).isBusy).toBe(true)
  expect(computerUseRequestsReducer(both, { type: 'finish', id: 1, toggle: true }).isBusy).toBe(false)
})
