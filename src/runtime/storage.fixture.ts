/** The same storage, with no room for another write. */
export const withoutRoom = (storage: Storage) =>
  new Proxy(storage, {
    get: (target, name) =>
      name === 'setItem'
        ? () => {
            throw new DOMException('full', 'QuotaExceededError')
          }
        : Reflect.get(target, name),
  })
