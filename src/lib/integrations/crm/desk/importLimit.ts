/** More is refused and never cut: a shortened import would lose people and look complete. */
export const CRM_IMPORT_MAX_CHARS = 500_000
