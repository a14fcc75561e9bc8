/** Stylesheets with the faces of one font. */
declare module "@fontsource/*";
