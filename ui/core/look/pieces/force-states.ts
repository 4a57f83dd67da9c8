const POINTER_STATES = /:(hover|active|focus-visible|focus-within)(?![-\w])/g;

/**
 * Lets `data-force="hover active"` show an element as if the pointer or the focus were on it: every rule for such a
 * state is widened by the attribute. Only the page of pieces does this, once.
 */
export function allowForcedStates(): void {
  if (document.documentElement.dataset["forcedStates"]) return;
  document.documentElement.dataset["forcedStates"] = "on";
  for (const sheet of document.styleSheets) widen(sheet.cssRules);
}

function widen(rules: CSSRuleList) {
  for (const rule of rules) {
    if (rule instanceof CSSStyleRule && rule.selectorText.search(POINTER_STATES) >= 0) {
      rule.selectorText = rule.selectorText.replace(POINTER_STATES, ':is(:$1, [data-force~="$1"])');
    } else if (rule instanceof CSSGroupingRule) {
      widen(rule.cssRules);
    }
  }
}
