/** Name of the secret key in the Credential Manager of Windows. Installed versions have stored it there with `@napi-rs/keyring`. */
const name = 'text-protection.GlimmerFenn'
const generic = 1
const untilDeleted = 3
const notFound = 1168

/**
 * The application's secret key in the Credential Manager of Windows. It's reached without `@napi-rs/keyring`, as that package needs
 * Microsoft's runtime for C++, which a new Windows lacks.
 */
export const win32Secret = {
  async getSecret() {
    const { koffi, credential, CredReadW, CredFree, GetLastError } = await system()
    const found: [unknown] = [null]
    if (!CredReadW(name, generic, 0, found)) {
      const error = GetLastError()
      if (error === notFound) return null
      throw new Error(`The Credential Manager answers with the error ${error}`)
    }
    const { CredentialBlob, CredentialBlobSize } = koffi.decode(found[0], credential)
    const secret: number[] = koffi.decode(CredentialBlob, koffi.array('uint8_t', CredentialBlobSize, 'Array'))
    CredFree(found[0])
    return secret
  },

  async setSecret(secret: Uint8Array) {
    const { CredWriteW, GetLastError } = await system()
    const entry = {
      Type: generic,
      TargetName: name,
      CredentialBlobSize: secret.length,
      CredentialBlob: secret,
      Persist: untilDeleted,
      UserName: 'text-protection',
    }
    if (!CredWriteW(entry, 0)) throw new Error(`The Credential Manager answers with the error ${GetLastError()}`)
  },
}

/** Loads the functions of Windows that are used here, under their own names. */
async function system() {
  // The package `koffi` is imported only here, as only the application for Windows contains it.
  const { default: koffi } = await import('koffi')
  const credential = koffi.struct({
    Flags: 'uint32_t',
    Type: 'uint32_t',
    TargetName: 'str16',
    Comment: 'str16',
    LastWritten: 'uint64_t',
    CredentialBlobSize: 'uint32_t',
    CredentialBlob: 'void *',
    Persist: 'uint32_t',
    AttributeCount: 'uint32_t',
    Attributes: 'void *',
    TargetAlias: 'str16',
    UserName: 'str16',
  })
  const security = koffi.load('advapi32.dll')
  return {
    koffi,
    credential,
    CredReadW: security.func('int __stdcall CredReadW(str16 name, uint32_t type, uint32_t flags, _Out_ void **found)'),
    CredWriteW: security.func('__stdcall', 'CredWriteW', 'int', [koffi.pointer(credential), 'uint32_t']),
    CredFree: security.func('void __stdcall CredFree(void *found)'),
    GetLastError: koffi.load('kernel32.dll').func('uint32_t __stdcall GetLastError()'),
  }
}
