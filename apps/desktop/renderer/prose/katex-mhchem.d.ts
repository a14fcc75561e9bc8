/**
 * Declares the module without types, so that importing it passes the type check.
 */
declare module "katex/contrib/mhchem";
