// A chapter's text as the server writes it: lists of blocks, which hold lists of inlines. "t" names the kind. The
// fields are those of the book model.

export type StyleTag = "Emph" | "Strong" | "Strike" | "Mono" | "SmallCaps" | "Underline" | "Sup" | "Sub"

export type Inline =
  | { t: "Str"; v: string }
  | { t: "Break" }
  | { t: StyleTag; c: Inline[] }
  | { t: "Link"; href: string; c: Inline[] }
  | { t: "InlineImage"; src: string; alt: string }
  | { t: "Note"; blocks: Block[] }

export interface Message {
  from: string
  c: Inline[]
}

export type Alignment = "left" | "center" | "right"

export type Block =
  | { t: "Para"; role?: string; c: Inline[] }
  | { t: "Heading"; level: number; c: Inline[]; id?: string; classes?: string[]; attrs?: Record<string, string> }
  | { t: "SceneBreak"; style?: string | null }
  | { t: "BlockQuote"; blocks: Block[]; attribution?: Inline[] | null }
  | { t: "Verse"; lines: Inline[][] }
  | { t: "List"; ordered: boolean; start?: number; items: Block[][] }
  | { t: "Image"; src: string; alt?: string; label?: string | null; caption?: Inline[] | null; full_page?: boolean; width?: number | null }
  | { t: "Plate"; src: string; alt?: string; caption?: Inline[] | null; label?: string | null }
  | { t: "Code"; text: string; lang?: string | null }
  | { t: "Table"; header?: Block[][]; rows: Block[][][]; align?: string[] | null; caption?: Inline[] | null; id?: string | null }
  | { t: "Messages"; items: Message[] }
  | { t: "Written"; blocks: Block[] }
  | { t: "Aligned"; how: Alignment; blocks: Block[] }
  | { t: "Aside"; kind?: string; title?: Inline[] | null; blocks: Block[] }
  | { t: "PageBreak" }
