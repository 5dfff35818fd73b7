import type * as v from 'valibot'
import { roundTo } from './measures/numbers'
import { between, id, list, moment, optionalNumber, part, record, requiredNumber, text, word } from './record'

export enum TripType { Unknown = 0, Business = 1, Personal = 2 }
export type DistanceUnit = 'mi' | 'km'

/** A trip when it has a distance, a place where the phone stayed when that is 0, a point that was added by hand without one. */
export interface LocationEntry {
  id: number
  dateTime: string
  street?: string | null
  locality?: string | null
  /** Where a trip began. */
  fromStreet?: string | null
  fromLocality?: string | null
  distance?: number | null
  distanceUnit?: DistanceUnit
  durationSec?: number | null
  typeId: TripType
  /** The mileage that uses the trip. */
  mileageId?: number | null
  /** What its map shows. */
  traceId?: number | null
}

/** The places where a trip ended and began. */
const tripLinkRecord = record({ startLocationId: optionalNumber, stopLocationId: requiredNumber })
export type MileageTripLink = v.InferOutput<typeof tripLinkRecord>

export const mileageRecord = record({
  id, userId: id, date: moment, createdOn: text(32), name: text(256), description: text(8192),
  distance: between(0, 9_999_999), distanceUnit: part(word(['mi', 'km'])), rate: between(0, 99_999.99),
  projectId: optionalNumber, clientId: optionalNumber, invoiceId: optionalNumber, locations: list(tripLinkRecord),
})
export type Mileage = v.InferOutput<typeof mileageRecord> & {
  owner?: string | null, assignee?: string | null, clientName?: string | null, projectName?: string | null
  status?: number | null, statusModifiedOn?: string | null
}

const kmPerMile = 1.609344
export const inUnit = (distance: number, from: DistanceUnit, to: DistanceUnit) =>
  (from === to ? distance : from === 'mi' ? distance * kmPerMile : distance / kmPerMile)

/** How far some trips are together, to one decimal, as one writes it down. */
export const totalDistance = (trips: LocationEntry[], unit: DistanceUnit) =>
  roundTo(trips.reduce((total, { distance, distanceUnit }) => total + inUnit(distance ?? 0, distanceUnit ?? unit, unit), 0), 1)
