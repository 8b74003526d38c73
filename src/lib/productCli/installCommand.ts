/** The installer runs it, and the settings show it to whoever would rather run it by hand. */
export const NUVRO_CLI_INSTALL_COMMAND = 'npm install -g nuvro'
