import { expect, test } from "vitest";
import { allMentions } from "./mentions.ts";

const people = [
  "Ben Ode",
  "Ann Lee",
  "Ann Moss",
  "Mo",
  "Mo Berg",
  "Milo",
  "Zoé",
  "Dr. Eva Roth",
  "O'Neil, Pat",
  "José Gil",
  "Jose Paz",
].map((name, index) => ({
  kind: name === "Milo" ? ("agent" as const) : ("user" as const),
  id: String(index),
  name,
  avatar: null,
}));

test.each([
  ["@ben, and @Ben Ode", ["@ben Ben Ode", "@Ben Ode Ben Ode"]],
  ["@Ann or @ann moss", ["@ann moss Ann Moss"]],
  ["@Mo, not Berg", ["@Mo Mo"]],
  ["> @Ben\n\n@Milo", ["@Milo Milo"]],
  ["`a @Mo b`\n```java\n@Ben\n```\n@Milo `x", ["@Milo Milo"]],
  ["Hi @everyone, mail ann@all.example, not @allison", ["@everyone all"]],
  ["```a @Mo\n@Ben``` @Milo", ["@Milo Milo"]],
  ["@Zoe\u0301 and ＠ＭＯ!", ["@Zoe\u0301 Zoé", "＠ＭＯ Mo"]],
  [
    "@Zoe's, @zoë, @Pat or @O’Neil, Pat",
    ["@Zoe Zoé", "@zoë Zoé", "@Pat O'Neil, Pat", "@O’Neil, Pat O'Neil, Pat"],
  ],
  ["@José, @jose and @José Paz", ["@José José Gil", "@jose Jose Paz", "@José Paz Jose Paz"]],
  ["- ```\n  @Ben\n  ```\n- @Milo", ["@Milo Milo"]],
  ["@Dr. Who, @Eva", ["@Eva Dr. Eva Roth"]],
  ["@Ben Absent, not @Ben, Absent", ["@Ben Ben Ode"]],
])("%j mentions whoever is meant", (content, expected) => {
  const found = allMentions({ content, entities: [] }, people, [{ name: "Ben Absent" }]) as {
    readonly id: string;
    readonly offset: number;
    readonly length: number;
  }[];
  expect(
    found.map(
      ({ id, offset, length }) =>
        `${content.slice(offset, offset + length)} ${people[Number(id)]?.name ?? id}`,
    ),
  ).toEqual(expected);
});

test.each(["Zoe ", "＠Zoé", "ZOÉ"])("a mention that is said to name %j leads to her", (name) => {
  const borrowed = { type: "mention", kind: "member", id: "3", name, offset: 0, length: 4 };
  const found = allMentions({ content: "@Zoe", entities: [borrowed] }, people, []);
  expect(found).toMatchObject([{ id: "6", name: "Zoé" }]);
});

test.each([
  ["@all", "all", "all"],
  ["@everyone", undefined, "all"],
  ["@Ann", "Ann", "member"],
  ["@Ann", "all", "member"],
])("%s, said to mean all, does so only by a word for all", (content, name, kind) => {
  const bearers = ["All", "Ann", "Everyone Moss"].map((bearer) => ({
    kind: "user" as const,
    id: bearer,
    name: bearer,
    avatar: null,
  }));
  const chosen = { type: "mention", kind: "all", id: "all", name, offset: 0, length: 4 };
  const found = allMentions({ content, entities: name ? [chosen] : [] }, bearers, []);
  expect(found).toMatchObject([{ kind }]);
});
