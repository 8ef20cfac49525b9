// Where slides are played: a region that takes the keys, and in it the slide or a message.

import { defaultPptCss } from '../render/svg'

/** The player speaks the language of those it was made for. */
export const messages = {
  start: '选择一个演示文稿开始预览。',
  loading: '正在读取演示文稿…',
  noSlides: '此文件没有可显示的幻灯片。',
}

const style = `${defaultPptCss}
.slidor-viewer {
  position: relative;
  display: grid;
  place-items: center;
  width: 100%;
  height: 100%;
  min-height: 240px;
  overflow: hidden;
  outline: none;
}
.slidor-viewer:focus-visible { box-shadow: inset 0 0 0 2px #2563eb; }
.slidor-stage { position: relative; display: grid; place-items: center; width: 100%; height: 100%; overflow: hidden; }
.slidor-stage > .slidor-slide, .slidor-transition-old > .slidor-slide { width: 100%; height: 100%; }
.slidor-transition-old {
  position: absolute;
  top: 0;
  left: 0;
  display: grid;
  place-items: center;
  width: 100%;
  height: 100%;
  pointer-events: none;
}
.slidor-empty { padding: 24px; color: #6b7280; font: 14px system-ui, sans-serif; text-align: center; }
`

export const createStage = (container: Element) => {
  const page = container.ownerDocument
  const createElement = (tag: string, className: string) => {
    const element = page.createElement(tag)
    element.className = className
    return element
  }
  const root = createElement('div', 'slidor-viewer')
  root.tabIndex = 0
  root.setAttribute('role', 'region')
  root.setAttribute('aria-label', 'PowerPoint presentation')
  const sheet = page.createElement('style')
  sheet.textContent = style
  const stage = createElement('div', 'slidor-stage')
  root.append(sheet, stage)
  container.replaceChildren(root)
  return {
    root,
    stage,
    setBusy(busy: boolean) {
      if (busy) root.setAttribute('aria-busy', 'true')
      else root.removeAttribute('aria-busy')
    },
    showMessage(text: string) {
      const message = createElement('div', 'slidor-empty')
      message.textContent = text
      stage.replaceChildren(message)
    },
    /** Shows the markup of a slide; answers its element. */
    showSlide(markup: string, label: string) {
      const hadFocus = stage.matches(':focus-within')
      stage.innerHTML = markup
      // The link that a reader has followed is gone; the keys shall work on.
      if (hadFocus) root.focus({ preventScroll: true })
      root.setAttribute('aria-label', label)
      const slide = stage.firstElementChild as SVGElement
      // Where the stage has other proportions than the slide, what lies beside the slide would show.
      const paper = page.createElementNS(slide.namespaceURI, 'svg')
      paper.innerHTML = '<rect width="100%" height="100%" fill="#fff"/>'
      paper.append(...slide.childNodes)
      slide.append(paper)
      return slide
    },
    /** Lays a slide that leaves over the stage, behind the new one or above it; the answer takes it away. */
    overlay(outgoing: Element, incoming: SVGElement, isAbove: boolean) {
      const old = createElement('div', 'slidor-transition-old')
      old.setAttribute('aria-hidden', 'true')
      old.append(outgoing)
      stage.append(old)
      if (!isAbove) {
        old.style.zIndex = '0'
        Object.assign(incoming.style, { position: 'relative', zIndex: '1' })
      }
      return () => old.remove()
    },
  }
}

export type Stage = ReturnType<typeof createStage>
