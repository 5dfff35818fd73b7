/** Whose clocks this device shows: America/Chicago */
export const timeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone
