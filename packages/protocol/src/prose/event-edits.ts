// Below each quote, list and underlined heading, the parser mends the end of its list of events, and
// copies all of the list to do so: thousands of them cost the square of their number. What stands
// before the first change is left alone here.

import { EditMap } from "micromark-util-edit-map";

EditMap.prototype.consume = function (events) {
  const edits = this.map.sort(([left], [right]) => left - right);
  const start = edits[0]?.[0] ?? events.length;
  const before = events.splice(start);
  let done = 0;
  for (const [at, removed, added] of edits) {
    for (; done < at - start; done += 1) events.push(before[done] as (typeof events)[number]);
    for (const event of added) events.push(event);
    done += removed;
  }
  for (const event of before.slice(done)) events.push(event);
  this.map = [];
  this.index.clear();
};
