/** The language of cards, as a model is told it. */
export const cardGuide = `Shows an interactive card below your answer: {state?, children}. "state" maps names to first values (number, text, boolean). Children are nodes {type, when?, …}; "when" and other expressions compute with the state, as in "price * 2 > 10"; texts may hold them as {{fmt(price * 2, 0)}}.

Containers: stack {children, gap?}, row {children, align?}, grid {columns: 2-4, children}, card {title?, subtitle?, tone?, children}, tabs {tabs: [{label, children}]}, divider.
Words: text {text, size?, muted?}, heading {text}, badge {text, tone?}, stat {label, value, hint?, tone?}, callout {title?, text, tone?}, list {items, ordered?}, checklist {items: [{label, done?}], send?}, timeline {items: [{title, time?, detail?, status?: done|current|upcoming}]}, table {columns, rows, highlight?}, progress {value, max?, label?}.
Charts: chart {kind: bar|line|area, title?, unit?, labels, series: [{name, values}]}, or plot {from, to, step?, lines: [{name, y}]} with y an expression of x.
Controls: slider {bind, min, max, step?, label?, unit?}, number {bind, min?, max?, label?}, input {bind, label?, placeholder?}, select and choice {bind, options: [{label, value}], label?}, toggle {bind, label}, button {label, action: "send", include?: [names]} or {label, action: "set", set: {name: expression}}. "bind" names a state.
A page of its own: html {html, height?, title?}, without a network.`;
