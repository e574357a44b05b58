import assert from "node:assert/strict"
import { join } from "node:path"
import { test } from "node:test"
import { openBrowser, schemes } from "./browser.js"

// Runs in the page. Gives the texts that are hard to read, with how much their colour stands out.
function weakTexts(least: number, leastOnTint: number): string[] {
  const canvas = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true })!
  const parse = (colour: string): [number, number, number, number] => {
    canvas.clearRect(0, 0, 1, 1)
    canvas.fillStyle = colour
    canvas.fillRect(0, 0, 1, 1)
    const [r = 0, g = 0, b = 0, a = 0] = canvas.getImageData(0, 0, 1, 1).data
    return [r, g, b, a / 255]
  }
  const over = (top: number[], alpha: number, below: number[]): number[] => below.map((value, i) => top[i]! * alpha + value * (1 - alpha))
  const brightness = (colour: number[]): number => {
    const [r, g, b] = colour.map(value => (value / 255 <= 0.04045 ? value / 255 / 12.92 : ((value / 255 + 0.055) / 1.055) ** 2.4))
    return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!
  }
  // What is seen at an element: its grounds one over the other, each as clear as the elements around it leave it.
  const seen = (element: Element): { ground: number[]; clear: number; isTinted: boolean } => {
    const parent = element.parentElement
    const below = parent ? seen(parent) : { ground: [255, 255, 255], clear: 1, isTinted: false }
    const style = getComputedStyle(element)
    const [r, g, b, a] = parse(style.backgroundColor)
    const clear = below.clear * Number(style.opacity)
    return { ground: over([r, g, b], a * clear, below.ground), clear, isTinted: a > 0 ? a < 1 : below.isTinted }
  }
  const weak: string[] = []
  const walk = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  for (let node = walk.nextNode(); node; node = walk.nextNode()) {
    const element = node.parentElement!
    const text = node.textContent!.trim()
    const isOff = element.closest("button:disabled, style, script")
    if (!text || isOff || !element.checkVisibility({ checkVisibilityCSS: true, checkOpacity: true })) continue
    const { ground, clear, isTinted } = seen(element)
    const [r, g, b, a] = parse(getComputedStyle(element).color)
    const [one, other] = [brightness(over([r, g, b], a * clear, ground)), brightness(ground)]
    const contrast = (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05)
    if (contrast < (isTinted ? leastOnTint : least)) weak.push(`${contrast.toFixed(2)} “${text.slice(0, 40)}” .${element.className}`)
  }
  return weak
}

// Everything that is on the sheet of samples has to be easy to read and to press, in both schemes.
test("samples of all controls and texts", async t => {
  const browser = await openBrowser()
  t.after(() => browser.close())
  for (const colorScheme of schemes) {
    const page = await browser.newPage({ colorScheme, viewport: { width: 1440, height: 900 } })
    await page.goto(`file://${join(process.cwd(), "web/samples.html")}`)
    assert.deepEqual(await page.evaluate(`(${weakTexts.toString()})(4.5, 4.3)`), [], `contrast, ${colorScheme}`)
    const small = await page.evaluate(() => {
      const buttons = [...document.querySelectorAll("button")].map(button => ({ button, box: button.getBoundingClientRect() }))
      return buttons.filter(({ box }) => box.width && (box.width < 24 || box.height < 24)).map(({ button, box }) => `${button.textContent} ${box.width} × ${box.height}`)
    })
    assert.deepEqual(small, [], "targets under 24 px")
    await page.close()
  }
})
