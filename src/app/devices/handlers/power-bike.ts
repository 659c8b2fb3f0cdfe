const nothing = (): void => undefined

/** The power bike and its meter. They can be bound and connected, but exchange no data with the app. */
export const powerBike = {
  getBikeinfo: nothing,
  helloBike: nothing,
  startBike: nothing,
  stopBike: nothing,
  setBike: nothing,
  resetBike: nothing,
  _connectBike: nothing,
  _disconnectBike: nothing,
  _listenBikeData: nothing,
  connectPower: nothing,
  disconnectPower: nothing,
  _connectApower: nothing,
  _disconnectApower: nothing,
  _listenApowerData: nothing,
}
