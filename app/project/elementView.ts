import type { Component } from 'vue'
import { late } from '../core/late'

const [load] = Object.values(import.meta.glob<Component>('../templates/ElementProperties.vue', { import: 'default' }))

/** A form as it stands among the lines. Its room lies above this one, and lines without forms must not load it. */
export const ElementView = load && late(load)
