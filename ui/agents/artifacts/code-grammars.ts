/*
 * Maps the language names of code fences to the Shiki grammars that colour them. Each row pairs
 * the accepted names, parted by blanks, with a function that imports the grammar, so listing a
 * language loads nothing. grammarOf hands out that function uncalled, and its callers decide when
 * to fetch.
 */
import type { LanguageRegistration } from "shiki/core";

/**
 * A grammar module gives a list, since one language may bring along others that are embedded in
 * it.
 */
export type Grammar = () => Promise<{ default: LanguageRegistration[] }>;

/** The languages that can be coloured, under the names that a fence may give them. Each is fetched when it is first shown. */
const GRAMMARS: [names: string, grammar: Grammar][] = [
  ["javascript js cjs mjs", () => import("shiki/langs/javascript.mjs")],
  ["typescript ts cts mts", () => import("shiki/langs/typescript.mjs")],
  ["tsx", () => import("shiki/langs/tsx.mjs")],
  ["jsx", () => import("shiki/langs/jsx.mjs")],
  ["python py", () => import("shiki/langs/python.mjs")],
  ["rust rs", () => import("shiki/langs/rust.mjs")],
  ["go", () => import("shiki/langs/go.mjs")],
  ["java", () => import("shiki/langs/java.mjs")],
  ["c", () => import("shiki/langs/c.mjs")],
  ["cpp c++", () => import("shiki/langs/cpp.mjs")],
  ["csharp c# cs", () => import("shiki/langs/csharp.mjs")],
  ["html", () => import("shiki/langs/html.mjs")],
  ["css", () => import("shiki/langs/css.mjs")],
  ["json", () => import("shiki/langs/json.mjs")],
  ["yaml yml", () => import("shiki/langs/yaml.mjs")],
  ["toml", () => import("shiki/langs/toml.mjs")],
  ["markdown md", () => import("shiki/langs/markdown.mjs")],
  ["bash shell sh zsh shellscript", () => import("shiki/langs/shellscript.mjs")],
  ["sql", () => import("shiki/langs/sql.mjs")],
  ["graphql gql", () => import("shiki/langs/graphql.mjs")],
  ["dockerfile docker", () => import("shiki/langs/docker.mjs")],
  ["xml", () => import("shiki/langs/xml.mjs")],
  ["ruby rb", () => import("shiki/langs/ruby.mjs")],
  ["php", () => import("shiki/langs/php.mjs")],
  ["swift", () => import("shiki/langs/swift.mjs")],
  ["kotlin kt kts", () => import("shiki/langs/kotlin.mjs")],
  ["lua", () => import("shiki/langs/lua.mjs")],
  ["zig", () => import("shiki/langs/zig.mjs")],
];

/**
 * Compares whole names and minds their case: "c" finds its own row and not that of "cpp c++", and
 * "TS" finds none. Undefined makes colourCode answer null and loadGrammar answer "text".
 */
export const grammarOf = (language: string): Grammar | undefined =>
  GRAMMARS.find(([names]) => names.split(" ").includes(language))?.[1];
