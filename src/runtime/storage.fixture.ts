/** A storage that is full: reading works, but writing fails. */
export const withoutRoom = (storage: Storage) =>
  new Proxy(storage, {
    get: (target, name) =>
      name === 'setItem'
        ? () => {
            throw new DOMException('full', 'QuotaExceededError')
          }
        : Reflect.get(target, name),
  })
