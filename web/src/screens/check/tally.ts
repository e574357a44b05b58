import type { Finding } from "../../api/check.js"
import { count } from "../../text/numbers.js"

const nouns = { error: "error", warn: "warning", note: "note" }

// "1 error, 4 warnings and 2 notes"; empty without findings.
export function tallyOf(findings: Finding[]): string {
  const counts = Object.entries(nouns).flatMap(([level, noun]) => {
    const number = findings.filter(finding => finding.level === level).length
    return number ? [count(number, noun)] : []
  })
  const last = counts.pop() ?? ""
  return counts.length ? `${counts.join(", ")} and ${last}` : last
}
