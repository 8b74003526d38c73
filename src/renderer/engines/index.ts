/**
 * The engines that chats can be sent to. The page's start makes them once with `createEngines`. The toggle of the life
 * apps is loaded with the screens that show it: `lifeApps/EngineToggle`.
 */
export { codexSpeedModeForModel, codexSpeedModesFor } from './catalog/modelCatalog'
export { createEngines, type Engines, type EnginesState } from './createEngines'
export { engineDisplayLabel } from './engineNames'
export { type EngineOption, isEngineReady, isSignedOut } from './enginePickerGroups'
export { EnginesProvider, useEngines, useEnginesState } from './hooks'
export { awaitsSignIn, canStepIn, cloudEngineOptions, engineOptions } from './offeredEngines'
export { EnginePicker, type EnginePickerProps } from './picker/EnginePicker'
export { retryWithAttemptTimeout } from './retryWithAttemptTimeout'
