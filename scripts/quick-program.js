/**
 * A program that has to be there quickly, or that starts where no packages are installed. It loads twice as fast from few files with
 * most packages in them as from the many that all programs share. Packages stay outside when they have parts of their own to load.
 */
export const nativePackages = ['@napi-rs/keyring', '@stoprocent/noble', 'better-sqlite3', 'dbus-next', 'serialport', 'usb', 'x11']

/** @param {string} name @param {string} file @returns {import('vite').EnvironmentOptions} */
export const quickProgram = (name, file, outDir = 'dist/node') => ({
  consumer: 'server',
  resolve: { noExternal: true, external: nativePackages },
  build: {
    outDir,
    // The other programs are there already.
    emptyOutDir: false,
    license: { fileName: `${name}.licenses.md` },
    ssr: true,
    rolldownOptions: { output: { entryFileNames: '[name].js', chunkFileNames: `${name}.[name].js` }, input: { [name]: file } },
  },
})

/** What the application starts beside its main process and its windows. @type {Record<string, string>} */
export const childPrograms = {
  'ant-child': 'src/devices/transports/ant/child-main.ts',
  'ble-child': 'src/devices/transports/ble/child-main.ts',
  'sqlite-thread': 'src/db/sqlite-thread.ts',
  'x11-thread': 'src/platform/main/x11-thread.ts',
}
