/** Steps of entering a line: its fields open one after the other, then Add puts the line into the document. */
export enum ItemEntryStep { Closed = 0, Item = 1, Description = 2, Quantity = 3, Price = 4, Add = 5 }
