// All code of a viewer begins in each page and worker that shows a document. A table that most
// documents never look into is made at the first question.

export function once<Value extends object>(make: () => Value): () => Value {
  let made: Value | undefined;
  return () => {
    made ??= make();
    return made;
  };
}
