/** A record as it arrives at the page: without the members that have no value. */
export function asSent<Model>(record: Model): Model {
  return JSON.parse(JSON.stringify(structuredClone(record)));
}
