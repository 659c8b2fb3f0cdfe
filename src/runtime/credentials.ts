import { shell } from './shell'

interface Vault {
  getItem(key: string): Promise<string | null>
  setItem(key: string, value: string): Promise<void>
  removeItem(key: string): Promise<void>
}

/** In a browser, which has no safe place for secrets, they are only kept until the page is closed. */
const memory = new Map<string, string>()
const memoryVault: Vault = {
  getItem: async (key) => memory.get(key) ?? null,
  setItem: async (key, value) => void memory.set(key, value),
  removeItem: async (key) => void memory.delete(key),
}

async function openVault(): Promise<Vault> {
  if (!shell.isNative) return memoryVault
  const { SecureStorage, KeychainAccess } = await import('@aparajita/capacitor-secure-storage')
  // Without this, an iPhone's backup would copy the secrets to other phones.
  await SecureStorage.setDefaultKeychainAccess(KeychainAccess.whenUnlockedThisDeviceOnly)
  // Don't return the plugin itself: it answers to every name, so a promise would take it for another promise.
  return {
    getItem: (key) => SecureStorage.getItem(key),
    setItem: (key, value) => SecureStorage.setItem(key, value),
    removeItem: (key) => SecureStorage.removeItem(key),
  }
}

let vault: Promise<Vault> | undefined
let lastWrite: Promise<unknown> = Promise.resolve()

/** Reads the stored secrets. One that can't be read counts as missing. */
async function read(keys: string[]): Promise<Record<string, string>> {
  await lastWrite
  const found: Record<string, string> = {}
  try {
    const store = await (vault ??= openVault())
    for (const key of keys) {
      const value = await store.getItem(key)
      if (value) found[key] = value
    }
  } catch {
    // The key store is locked or broken: the user has to sign in by hand.
  }
  return found
}

/** Stores a secret, or removes it if the value is empty. Writes finish in the order of the calls. */
function write(key: string, value: string): Promise<void> {
  const writing = lastWrite.then(async () => {
    const store = await (vault ??= openVault())
    await (value ? store.setItem(key, value) : store.removeItem(key))
  })
  lastWrite = writing.catch(() => undefined)
  return writing
}

/** Resolves once all writes have finished, successfully or not. */
const written = (): Promise<unknown> => lastWrite

export const credentials = { read, write, written }
