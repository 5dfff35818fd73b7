/** The version of this build: in the names of the text files, in reports, and sent with every request. */
export const version = '1.702'
