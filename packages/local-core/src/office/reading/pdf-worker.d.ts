/** What the reader of PDFs runs beside itself where it may have no thread for that. */
declare module "pdfjs-dist/legacy/build/pdf.worker.mjs";
