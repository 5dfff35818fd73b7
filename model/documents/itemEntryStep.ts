/** Where somebody is who enters a line: one field after the other is open, and Add puts the line into the document. */
export enum ItemEntryStep { Closed = 0, Item = 1, Description = 2, Quantity = 3, Price = 4, Add = 5 }
