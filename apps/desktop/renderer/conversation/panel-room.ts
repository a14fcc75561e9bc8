// Where a panel beside a conversation would leave too little room for both, as in a window that
// is magnified, it stands in the conversation's place.

export const hasPanels = "@container/surface";
export const givesWay = "@max-[40rem]/surface:[&:has(~aside:not([hidden]))]:hidden";
export const takesAll =
  "@max-[40rem]/surface:w-full! @max-[40rem]/surface:max-w-none @max-[40rem]/surface:border-l-0";
/** What only makes sense where both are in sight. */
export const onlyBeside = "@max-[40rem]/surface:hidden";
