/** Arguments that tell the hosted board's page script its site and its computer. Each is followed by its value. */
export const COMPUTER_ARGUMENT = '--nuvro-pindrell-computer='
export const SITE_ARGUMENT = '--nuvro-pindrell-site='
