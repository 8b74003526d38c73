import { expect, test } from 'vitest'
import { teamHubLaunchAgentLabel } from './label'

test.each([
  ['/a', 'example.nuvro.team-hub-loop.a.3hmt1'],
  ['/code/My Project!', 'my-project'],
  ['/code/!!!', 'project'],
])('the loop of %s is labelled %s', (path, label) => {
  expect(teamHubLaunchAgentLabel(path, 'example.nuvro')).toContain(label)
})
