/** Type of a node in a design. The lines of the node store the type as 2000 plus this number in `itemSubGroupLevels`. */
export enum ElementType {
  Project = 1, Section = 11, Form = 100, Numeric = 101, Text = 102, SingleChoice = 103, ProductSelector = 104, Image = 105,
  Checkbox = 106, MultipleChoice = 107, Choice = 108, Info = 109, StaticImage = 110, GPSLocation = 111, DateTime = 112,
  Duration = 113, Action = 114, Item = 115, Address = 116,
}

/** What a click on the button of an Action does. */
export enum ElementActionType { CreateTimesheetEntry = 1, ChangeStatus = 2, SendBidRequest = 3 }

/** What a DateTime question asks for; date and time when missing. */
export enum ElementDateFormat { DateTime = 1, Date = 2, Time = 3 }
