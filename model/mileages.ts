import type * as v from 'valibot'
import { roundTo } from './measures/numbers'
import { between, id, list, moment, optionalNumber, part, record, requiredNumber, text, word } from './record'

export enum TripType { Unknown = 0, Business = 1, Personal = 2 }
export type DistanceUnit = 'mi' | 'km'

/** A trip (with a distance), a stay at one place (distance 0), or a point that was added by hand (no distance). */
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
  /** The mileage that contains the trip. */
  mileageId?: number | null
  /** Id for loading the recorded positions, which the map shows. */
  traceId?: number | null
}

/** A trip of a mileage; `stopLocationId` is the id of its LocationEntry. */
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

/** Adds up the distances of some trips, rounded to one decimal. */
export const totalDistance = (trips: LocationEntry[], unit: DistanceUnit) =>
  roundTo(trips.reduce((total, { distance, distanceUnit }) => total + inUnit(distance ?? 0, distanceUnit ?? unit, unit), 0), 1)
