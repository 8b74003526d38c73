import { type Bridge, createBridge } from '../../../bridge/page'

/** For stories. Requests fail as there is no main process, except those among `members`. */
export const storyBridge = (members: Partial<Bridge> = {}): Bridge => ({
  ...createBridge({
    ipcRenderer: {
      invoke: () => Promise.reject(new Error('Nothing answers in the gallery.')),
      send() {},
      on() {},
      removeListener() {},
    },
    getPathForFile: async () => '',
    windowTarget: null,
  }),
  ...members,
})
