// A home folder in which git knows an author, for every program that the tests of a file start.
import { execSync } from "node:child_process"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after } from "node:test"

export const home = mkdtempSync(join(tmpdir(), "folvane-git-"))
writeFileSync(join(home, ".gitconfig"), "[user]\nname = Ann Ott\nemail = ann@example.org\n[init]\ndefaultBranch = main\n")
process.env["HOME"] = process.env["XDG_CONFIG_HOME"] = home
after(() => rmSync(home, { recursive: true }))

export const run = ({ folder }: { folder: string }, command: string): string => execSync(command, { cwd: folder, encoding: "utf8" })
