/**
 * Media types of the three XML formats of Office, built on one shared prefix.
 */
const prefix = "application/vnd.openxmlformats-officedocument";

export const DOCUMENT_TYPE = `${prefix}.wordprocessingml.document`;
export const SLIDES_TYPE = `${prefix}.presentationml.presentation`;
export const WORKBOOK_TYPE = `${prefix}.spreadsheetml.sheet`;
