/** Where a window's storage keeps the project that the person was in last. */
export const ACTIVE_PROJECT_KEY = 'tarquen:active-project-id:v1'
