/** What a teammate is told of passing work on, according to the engine that speaks for it. */
export const CAN_HAND_OFF =
  'To start another teammate on a self-contained piece of work in the background, use team_handoff. Otherwise answer here.'

export const PLANS_ONLY =
  'Plan mode is on: you can read and plan, and hand nothing to another teammate until the person has turned it off.'

export const CANNOT_HAND_OFF =
  'This engine cannot start background work on another teammate. Answer here, or tell the person to switch engines or open the + menu and choose Send as task.'
