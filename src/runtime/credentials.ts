import { shell } from './shell'

interface Vault {
  getItem(key: string): Promise<string | null>
  setItem(key: string, value: string): Promise<void>
  removeItem(key: string): Promise<void>
}

/** A browser has no safe place for a secret, so there it ends with the page. */
const memory = new Map<string, string>()
const memoryVault: Vault = {
  getItem: async (key) => memory.get(key) ?? null,
  setItem: async (key, value) => void memory.set(key, value),
  removeItem: async (key) => void memory.delete(key),
}

async function openVault(): Promise<Vault> {
  if (!shell.isNative) return memoryVault
  const { SecureStorage, KeychainAccess } = await import('@aparajita/capacitor-secure-storage')
  // Otherwise an iPhone's backup carries the secrets to another phone.
  await SecureStorage.setDefaultKeychainAccess(KeychainAccess.whenUnlockedThisDeviceOnly)
  // A plugin answers to every name, "then" included, so it can't be what a promise resolves with.
  return {
    getItem: (key) => SecureStorage.getItem(key),
    setItem: (key, value) => SecureStorage.setItem(key, value),
    removeItem: (key) => SecureStorage.removeItem(key),
  }
}

let vault: Promise<Vault> | undefined
let lastWrite: Promise<unknown> = Promise.resolve()

/** The secrets that are there; one that can't be read counts as missing. */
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
    // A locked or broken key store: the person signs in again by hand.
  }
  return found
}

/** Writes land in the order of the calls; an empty value removes the secret. */
function write(key: string, value: string): Promise<void> {
  const writing = lastWrite.then(async () => {
    const store = await (vault ??= openVault())
    await (value ? store.setItem(key, value) : store.removeItem(key))
  })
  lastWrite = writing.catch(() => undefined)
  return writing
}

/** Over once all that was written has landed, or failed to. */
const written = (): Promise<unknown> => lastWrite

export const credentials = { read, write, written }
