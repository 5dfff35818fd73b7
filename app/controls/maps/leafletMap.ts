import {
  divIcon, GridLayer, latLngBounds, layerGroup, map as leaflet, marker, polyline, tileLayer, type FitBoundsOptions, type Map,
} from 'leaflet'
import 'leaflet/dist/leaflet.css'
import { settings } from '../../core/settings'
import type { GeoMap, MapLine, Point, Region } from './map'
import { mapPictures } from './mapPictures'

interface MapRequest {
  readOnly?: boolean
  /** `onMark` tells whether the user has clicked on a mark. */
  onPress: (point: Point, onMark: boolean) => void
  /** Called when the map has stopped moving. */
  onSettle: (region: Region) => void
}

export interface DrawnMap extends GeoMap {
  /** Shows an element as a mark on a point. A click on the mark also counts as a click on the map. */
  mark: (element: HTMLElement, layer: number, onPress: () => void) => { move: (point: Point) => void, remove: () => void }
  draw: (lines: MapLine[]) => void
  zoomBy: (step: number) => void
  /** Has to be called when the element of the map has changed its size. */
  resize: () => void
  remove: () => void
}

/** A grid that is visible until the map pictures are loaded. */
class PlainGrid extends GridLayer {
  createTile = () => Object.assign(document.createElement('div'), { className: 'map-cell' })
}

/** Adds the map pictures. Their server requires a referrer, but gets only the domain: the path of the address may open a document. */
function drawPictures(map: Map) {
  const pictures = tileLayer(settings.mapTiles, { referrerPolicy: 'strict-origin' }).addTo(map)
  let loadedTiles = 0
  pictures.on('loading', () => { loadedTiles = 0 })
  pictures.on('tileload', () => {
    loadedTiles++
    mapPictures.areSeen = true
  })
  pictures.on('load', () => { if (!loadedTiles) mapPictures.areSeen = false })
}

/** Draws a map. No other file uses the map library. */
export function leafletMap(element: HTMLElement, { readOnly, onPress, onSettle }: MapRequest): DrawnMap {
  const gestures = ['boxZoom', 'doubleClickZoom', 'dragging', 'keyboard', 'scrollWheelZoom', 'touchZoom'].map((name) => [name, !readOnly])
  const map = leaflet(element, { attributionControl: false, zoomControl: false, ...Object.fromEntries(gestures) })
  map.on('click', ({ latlng, originalEvent }) => onPress(latlng.wrap(), !!(originalEvent.target as Element).closest('.leaflet-marker-icon')))
  map.on('moveend', () => {
    const bounds = map.getBounds()
    onSettle({ northEast: bounds.getNorthEast(), southWest: bounds.getSouthWest(), zoom: map.getZoom() })
  })
  new PlainGrid().addTo(map)
  if (settings.mapTiles) drawPictures(map)
  map.getPane('overlayPane')!.ariaHidden = 'true'
  const drawn = layerGroup().addTo(map)

  /** Draws the head of an arrow. It ends before the disc that covers the last point. */
  function drawHead([from, to]: Point[], color: string) {
    const [start, end] = [map.project(from, 0), map.project(to, 0)]
    const html = document.createElement('div')
    html.className = 'map-arrow'
    Object.assign(html.style, { color, rotate: `${Math.atan2(end.y - start.y, end.x - start.x)}rad` })
    marker(to, { icon: divIcon({ html, className: '', iconSize: undefined }), interactive: false, keyboard: false, zIndexOffset: -1999 }).addTo(drawn)
  }

  return {
    show: ({ lat, lng }, zoom = map.getZoom()) => { map.setView([lat, lng], zoom) },
    fit(points, maxZoom = 16) {
      // Without animation: while the map is moving, it would ignore the next call.
      const options: FitBoundsOptions = { animate: false, maxZoom, paddingTopLeft: [40, 40], paddingBottomRight: [64, 48] }
      if (points.length) map.fitBounds(latLngBounds(points), options)
    },
    mark(html, zIndexOffset, onPress) {
      const icon = divIcon({ html, className: '', iconSize: undefined })
      const mark = marker([0, 0], { icon, zIndexOffset, keyboard: false, bubblingMouseEvents: true }).on('click', onPress).addTo(map)
      html.addEventListener('focusin', () => map.panInside(mark.getLatLng(), { padding: [40, 60] }))
      return { move: (point) => { mark.setLatLng(point) }, remove: () => { mark.remove() } }
    },
    draw(lines) {
      drawn.clearLayers()
      for (const { points, color = 'currentColor', arrow } of lines) {
        polyline(points, { color, weight: 2, interactive: false }).addTo(drawn)
        if (arrow) drawHead(points.slice(-2), color)
      }
    },
    zoomBy: (step) => { map.setZoom(map.getZoom() + step) },
    resize: () => { map.invalidateSize() },
    remove: () => { map.remove() },
  }
}
