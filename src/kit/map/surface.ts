// Everything that needs the map's libraries; `qor-map` loads this file when it is shown.
import {
  LngLatBounds,
  Map as MapView,
  setWorkerUrl,
  type GeoJSONSource,
  type StyleSpecification,
} from 'maplibre-gl'
import workerUrl from './map-worker?worker&url'
import {
  TerraDraw,
  TerraDrawCircleMode,
  TerraDrawModeUndoRedo,
  TerraDrawPointMode,
  TerraDrawPolygonMode,
  TerraDrawSelectMode,
} from 'terra-draw'
import { TerraDrawMapLibreGLAdapter } from 'terra-draw-maplibre-gl-adapter'
import { mapSettings } from '@/config/map'
import { outlineOf, pointsOf, ringOf, type Circle, type Point, type Tool, type View } from './shapes'

type ShapeId = string | number

const BLUE = '#3778ff'
const GROUND = '#e9edf2'
const AREA = { fillColor: BLUE, fillOpacity: 0.2, outlineColor: BLUE, outlineWidth: 2 } as const
/** In px. How close to a corner a tap must be to hit it. */
const REACH = 22
/**
 * The length of the ring when the third corner was added: three corners, the one under the finger, and the first again.
 */
const FIRST_FULL_RING = 5
/** In px. The space around a shape that fills the view. */
const MARGIN = 24
const NOTHING = { type: 'FeatureCollection' as const, features: [] }

setWorkerUrl(workerUrl)

function mapStyle(): StyleSpecification {
  const style: StyleSpecification = {
    version: 8,
    sources: { circle: { type: 'geojson', data: NOTHING, tolerance: 0 } },
    layers: [
      { id: 'ground', type: 'background', paint: { 'background-color': GROUND } },
      { id: 'circle', type: 'fill', source: 'circle', paint: { 'fill-color': BLUE, 'fill-opacity': 0.2 } },
      { id: 'rim', type: 'line', source: 'circle', paint: { 'line-color': BLUE, 'line-width': 2 } },
    ],
  }
  if (!mapSettings.tiles) return style
  style.sources.tiles = { type: 'raster', tiles: [mapSettings.tiles], tileSize: 256, maxzoom: 18 }
  style.layers.splice(1, 0, { id: 'tiles', type: 'raster', source: 'tiles' })
  return style
}

function drawingTools(map: MapView): TerraDraw {
  const snapping = { toCoordinate: true }
  return new TerraDraw({
    adapter: new TerraDrawMapLibreGLAdapter({ map, coordinatePrecision: 6 }),
    undoRedo: { modeLevel: new TerraDrawModeUndoRedo() },
    modes: [
      new TerraDrawPointMode({ modeName: 'marker', styles: { pointColor: BLUE, pointWidth: 7 } }),
      // The library rejects a circle that starts smaller than the precision of its coordinates.
      new TerraDrawCircleMode({
        styles: AREA,
        startingRadiusKilometers: 0.005,
        drawInteraction: 'click-move-or-drag',
      }),
      new TerraDrawPolygonMode({
        styles: AREA,
        snapping,
        pointerDistance: REACH,
        showCoordinatePoints: true,
      }),
      new TerraDrawSelectMode({
        modeName: 'edit',
        pointerDistance: REACH,
        keyEvents: null,
        styles: { selectionPointWidth: 8 },
        flags: {
          polygon: { feature: { coordinates: { draggable: true, midpoints: true, snappable: true } } },
        },
      }),
    ],
  })
}

export class Surface {
  /** Resolves when shapes can be shown. */
  readonly ready: Promise<void>
  private readonly map: MapView
  private draw?: TerraDraw
  private tool: Tool = ''
  private polygonId?: ShapeId
  private readonly markers: ShapeId[] = []
  /** The second corner of the polygon being drawn, to recognise the direction in which it was drawn. */
  private secondCorner = ''
  private draftLength = 0

  /** Throws if the phone doesn't support WebGL. */
  constructor(
    container: HTMLElement,
    view: View,
    private readonly onPolygon: (points: Point[]) => void,
  ) {
    // The library expects tiles of 512 px, so its zoom levels are one less than those of other web maps.
    this.map = new MapView({
      ...view,
      zoom: view.zoom - 1,
      container,
      style: mapStyle(),
      attributionControl: false,
    })
    container.addEventListener('pointerdown', (event) => this.beginTouch(event), { capture: true })
    // Don't wait for "load", which waits for tiles: drawing works without them.
    this.ready = new Promise((resolve) => this.map.once('style.load', () => resolve(this.startTools())))
  }

  centerOn(point: Point) {
    this.map.jumpTo({ center: [point.lng, point.lat] })
  }

  showCircle(circle?: Circle) {
    const ring = circle && ringOf(outlineOf(circle))
    const source = this.map.getSource<GeoJSONSource>('circle')
    void source?.setData(ring ? { type: 'Polygon', coordinates: [ring] } : NOTHING)
    if (ring) this.reveal(ring)
  }

  showPolygon(points: Point[]) {
    const { draw } = this
    if (!draw) return
    const isNew = this.polygonId === undefined
    draw.setMode('static')
    if (this.polygonId !== undefined && draw.hasFeature(this.polygonId)) draw.removeFeatures([this.polygonId])
    this.polygonId = undefined
    if (points.length >= 3) {
      const id = draw.getFeatureId()
      const ring = ringOf(points)
      const geometry = { type: 'Polygon' as const, coordinates: [ring] }
      const [{ valid }] = draw.addFeatures([
        { id, type: 'Feature', geometry, properties: { mode: 'polygon' } },
      ])
      if (valid) this.polygonId = id
      // Don't move the map for a shape that was drawn or changed here.
      if (isNew) this.reveal(ring)
    }
    this.use(this.tool)
  }

  /** Changes the tool, and drops a shape that isn't finished. */
  use(tool: Tool) {
    this.tool = tool
    this.draftLength = 0
    this.draw?.setMode('static')
    if (tool) this.draw?.setMode(tool)
    const isEditing = tool === 'edit'
    if (isEditing && this.polygonId !== undefined) this.draw?.selectFeature(this.polygonId, 'edit')
    this.map.touchZoomRotate[isEditing ? 'disable' : 'enable']()
    // Disable it until the next touch, or the double tap that finishes a shape would also zoom.
    this.map.doubleClickZoom.disable()
  }

  undo() {
    if (this.tool === 'marker') this.draw?.removeFeatures(this.markers.splice(-1))
    else if (!this.draw?.undo()) this.use(this.tool)
  }

  close() {
    this.draw?.stop()
    this.map.remove()
  }

  /** Moves the map to a shape, and zooms out until all of it is visible. */
  private reveal(ring: number[][]) {
    const bounds = new LngLatBounds()
    for (const [lng, lat] of ring) bounds.extend([lng, lat])
    this.map.fitBounds(bounds, { padding: MARGIN, maxZoom: this.map.getZoom(), animate: false })
  }

  private beginTouch(event: PointerEvent) {
    if (!this.tool) this.map.doubleClickZoom.enable()
    // A circle's radius comes from the last pointer movement, but a tapping finger causes none.
    if (this.tool === 'circle') event.target?.dispatchEvent(new PointerEvent('pointermove', event))
  }

  private startTools() {
    this.draw = drawingTools(this.map)
    this.draw.start()
    this.draw.on('change', (ids) => ids.forEach((id) => this.followDraft(id)))
    this.draw.on('finish', (id, { mode }) => {
      if (mode === 'marker') this.markers.push(id)
      else if (mode !== 'circle') this.reportPolygon(id)
    })
  }

  private cornersOf(id: ShapeId): number[][] {
    const geometry = this.draw?.getSnapshotFeature(id)?.geometry
    return geometry?.type === 'Polygon' ? geometry.coordinates[0] : []
  }

  private followDraft(id: ShapeId) {
    const ring = this.tool === 'polygon' && this.draw?.hasFeature(id) ? this.cornersOf(id) : []
    if (!ring.length) return
    if (ring.length === FIRST_FULL_RING && this.draftLength < ring.length) this.secondCorner = String(ring[1])
    this.draftLength = ring.length
  }

  private reportPolygon(id: ShapeId) {
    const ring = this.cornersOf(id)
    if (!ring.length) return
    // The library reverses polygons that were drawn clockwise. Restore the order in which the corners were tapped.
    if (this.tool === 'polygon' && String(ring[ring.length - 2]) === this.secondCorner) ring.reverse()
    this.polygonId = id
    this.draftLength = 0
    this.onPolygon(pointsOf(ring))
  }
}
