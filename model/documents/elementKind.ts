/** Kind of a section in a document's design. The lines of the section store the kind as 2000 plus this number in `itemSubGroupLevels`. */
export enum ElementKind { Project = 1, Custom = 11, Room = 12, Labor = 13 }
