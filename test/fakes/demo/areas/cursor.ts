import type { DemoArea } from '../area'

export const demo: DemoArea = {
  lay: ({ write }) =>
    write(
      '.nuvro/skills/watering-plan/SKILL.md',
      '---\ndescription: Work out what needs water this week\n---\nList the beds that need water, driest first.\n',
    ),
  start: () => ({ TARQUEN_FAKE_CURSOR_SDK: '1', TARQUEN_FAKE_CURSOR_LOCAL_QUEUE: '1' }),
}
