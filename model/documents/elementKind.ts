/** What kind of section of a design heads lines. Its header line records the kind as 2000 more in `itemSubGroupLevels`. */
export enum ElementKind { Project = 1, Custom = 11, Room = 12, Labor = 13 }
