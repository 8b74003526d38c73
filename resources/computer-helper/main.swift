// The computer-use helper: one action on the screen for each run. It reads one JSON request from its input and prints
// one JSON reply. Whether an action is allowed is decided before it gets here (src/lib/computerUse).
//
// All points are global: they begin at the main display's top left corner, as in Core Graphics.

import AppKit
import Carbon
import ImageIO
import ScreenCaptureKit

typealias Fields = [String: Any]

/// A code that the application knows, or a short text for the model.
struct Failure: Error {
  let reason: String
  init(_ reason: String) { self.reason = reason }
}

extension Dictionary where Key == String, Value == Any {
  func number(_ name: String) -> Double? { (self[name] as? NSNumber)?.doubleValue }

  func text(_ name: String) throws -> String {
    guard let text = self[name] as? String else { throw Failure("\(name) is missing") }
    return text
  }

  func point(_ prefix: String = "") throws -> CGPoint {
    guard let x = number(prefix + "x"), let y = number(prefix + "y") else {
      throw Failure("\(prefix)x and \(prefix)y are missing")
    }
    return CGPoint(x: x, y: y)
  }
}

// MARK: Waiting

/// The workspace learns which app is in front only while the run loop turns.
func rest(ms: Double) {
  let end = Date(timeIntervalSinceNow: ms / 1000)
  while Date() < end {
    if !RunLoop.current.run(mode: .default, before: end) { usleep(1000) }
  }
}

@discardableResult
func waitUntil(ms: Double, _ holds: () -> Bool) -> Bool {
  let end = Date(timeIntervalSinceNow: ms / 1000)
  while !holds() {
    if Date() >= end { return false }
    rest(ms: 10)
  }
  return true
}

/// What a callback delivers from another queue.
final class Delivery<Value>: @unchecked Sendable {
  private let arrived = DispatchSemaphore(value: 0)
  private var value: Value?

  func deliver(_ delivered: Value?) {
    value = delivered
    arrived.signal()
  }

  func take(withinMs ms: Double) -> Value? {
    waitUntil(ms: ms) { arrived.wait(timeout: .now()) == .success } ? value : nil
  }
}

// MARK: Windows and apps

struct Window {
  let pid: pid_t
  let owner: String
  let layer: Int
  let bounds: CGRect
}

/// From front to back.
func visibleWindows() -> [Window] {
  let listed = CGWindowListCopyWindowInfo([.optionOnScreenOnly, .excludeDesktopElements], kCGNullWindowID)
  return (listed as? [Fields] ?? []).compactMap { (info: Fields) -> Window? in
    guard let pid = info.number(kCGWindowOwnerPID as String),
      let frame = info[kCGWindowBounds as String] as? NSDictionary,
      let bounds = CGRect(dictionaryRepresentation: frame as CFDictionary),
      (info.number(kCGWindowAlpha as String) ?? 1) > 0
    else { return nil }
    let owner = info[kCGWindowOwnerName as String] as? String ?? ""
    return Window(pid: pid_t(pid), owner: owner, layer: Int(info.number(kCGWindowLayer as String) ?? 0), bounds: bounds)
  }
}

func attribute(_ name: String, of element: AXUIElement) -> CFTypeRef? {
  var value: CFTypeRef?
  return AXUIElementCopyAttributeValue(element, name as CFString, &value) == .success ? value : nil
}

func frontWindowTitle(of pid: pid_t) -> String? {
  let app = AXUIElementCreateApplication(pid)
  guard let window = attribute(kAXMainWindowAttribute, of: app) ?? attribute(kAXFocusedWindowAttribute, of: app),
    CFGetTypeID(window) == AXUIElementGetTypeID()
  else { return nil }
  return attribute(kAXTitleAttribute, of: window as! AXUIElement) as? String
}

func describeApp(_ pid: pid_t) -> Fields {
  let running = NSRunningApplication(processIdentifier: pid)
  var app: Fields = ["pid": Int(pid)]
  app["name"] = running?.localizedName ?? visibleWindows().first(where: { $0.pid == pid })?.owner
  app["bundle_id"] = running?.bundleIdentifier
  app["window_title"] = frontWindowTitle(of: pid)
  return app
}

func frontmostPid() -> pid_t? { NSWorkspace.shared.frontmostApplication?.processIdentifier }

/// Who would get a click there. Accessibility knows of menus, the Dock and windows that let clicks through; the list of
/// windows serves for apps that don't answer it.
func pidUnder(_ point: CGPoint) -> pid_t? {
  var element: AXUIElement?
  var pid: pid_t = 0
  if AXUIElementCopyElementAtPosition(AXUIElementCreateSystemWide(), Float(point.x), Float(point.y), &element) == .success,
    let found = element, AXUIElementGetPid(found, &pid) == .success
  {
    return pid
  }
  let dockLayer = Int(CGWindowLevelForKey(.dockWindow))
  return visibleWindows().first(where: { $0.layer < dockLayer && $0.bounds.contains(point) })?.pid
}

func activate(_ pid: pid_t) {
  NSRunningApplication(processIdentifier: pid)?.activate(options: [.activateIgnoringOtherApps])
  // From macOS 14 on, an app in the background is only heard this way.
  AXUIElementSetAttributeValue(AXUIElementCreateApplication(pid), kAXFrontmostAttribute as CFString, kCFBooleanTrue)
  waitUntil(ms: 1500) { frontmostPid() == pid }
}

/// By its name, or by the path that an earlier run found.
func findApp(_ wanted: String) throws -> URL {
  let files = FileManager.default
  if wanted.hasPrefix("/") {
    guard wanted.hasSuffix(".app"), files.fileExists(atPath: wanted) else { throw Failure("app_not_found") }
    return URL(fileURLWithPath: wanted)
  }
  let name = wanted.lowercased()
  let running = NSWorkspace.shared.runningApplications.first(where: {
    $0.activationPolicy == .regular && $0.localizedName?.lowercased() == name
  })
  if let url = running?.bundleURL { return url }

  let folders = [
    "/Applications", "/Applications/Utilities", "/System/Applications", "/System/Applications/Utilities",
    "/System/Library/CoreServices/Applications", NSHomeDirectory() + "/Applications",
  ]
  for folder in folders {
    for entry in (try? files.contentsOfDirectory(atPath: folder)) ?? [] where entry.hasSuffix(".app") {
      let url = URL(fileURLWithPath: folder).appendingPathComponent(entry)
      let names = [entry, String(entry.dropLast(4)), files.displayName(atPath: url.path)]
      if names.contains(where: { $0.lowercased() == name }) { return url }
    }
  }
  throw Failure("app_not_found")
}

func describeApp(at url: URL) -> Fields {
  var app: Fields = ["name": url.deletingPathExtension().lastPathComponent]
  app["bundle_id"] = Bundle(url: url)?.bundleIdentifier
  if let running = NSWorkspace.shared.runningApplications.first(where: { $0.bundleURL?.path == url.path }) {
    app = describeApp(running.processIdentifier)
  }
  app["path"] = url.path
  return app
}

func openApp(at url: URL) throws {
  let opened = Delivery<pid_t>()
  NSWorkspace.shared.openApplication(at: url, configuration: NSWorkspace.OpenConfiguration()) { app, _ in
    opened.deliver(app?.processIdentifier)
  }
  guard let pid = opened.take(withinMs: 15_000) else { throw Failure("the app did not open") }
  activate(pid)
}

// MARK: Displays

func pointer() -> CGPoint { CGEvent(source: nil)?.location ?? .zero }

func activeDisplays() -> [CGDirectDisplayID] {
  var ids = [CGDirectDisplayID](repeating: 0, count: 32)
  var count: UInt32 = 0
  CGGetActiveDisplayList(32, &ids, &count)
  return Array(ids.prefix(Int(count)))
}

/// That of the frontmost window, else the pointer's, else the main one.
func displayOfInterest() -> CGDirectDisplayID {
  let front = frontmostPid()
  var places = [pointer()]
  if let window = visibleWindows().first(where: { $0.pid == front && $0.layer == 0 && $0.bounds.height > 50 }) {
    places.insert(CGPoint(x: window.bounds.midX, y: window.bounds.midY), at: 0)
  }
  for place in places {
    if let id = activeDisplays().first(where: { CGDisplayBounds($0).contains(place) }) { return id }
  }
  return CGMainDisplayID()
}

func pixelSize(of display: CGDirectDisplayID) -> CGSize {
  guard let mode = CGDisplayCopyDisplayMode(display) else { return CGDisplayBounds(display).size }
  return CGSize(width: mode.pixelWidth, height: mode.pixelHeight)
}

func describeDisplay(_ display: CGDirectDisplayID) -> Fields {
  let (all, frame, pixels) = (activeDisplays(), CGDisplayBounds(display), pixelSize(of: display))
  let bounds = ["x": frame.minX, "y": frame.minY, "width": frame.width, "height": frame.height].mapValues { Double($0) }
  return [
    "id": Int(display), "index": all.firstIndex(of: display) ?? 0, "count": all.count, "bounds": bounds,
    "width": Double(frame.width), "height": Double(frame.height),
    "pixel_width": Int(pixels.width), "pixel_height": Int(pixels.height),
  ]
}

// MARK: Screenshots

func fitted(_ size: CGSize, longSide: Double) -> CGSize {
  let factor = min(1, CGFloat(longSide) / max(size.width, size.height))
  return CGSize(width: max(1, (size.width * factor).rounded()), height: max(1, (size.height * factor).rounded()))
}

func drawn(_ image: CGImage, size: CGSize) throws -> CGImage {
  let context = CGContext(
    data: nil, width: Int(size.width), height: Int(size.height), bitsPerComponent: 8, bytesPerRow: 0,
    space: CGColorSpaceCreateDeviceRGB(), bitmapInfo: CGImageAlphaInfo.noneSkipLast.rawValue)
  context?.interpolationQuality = .high
  context?.draw(image, in: CGRect(origin: .zero, size: size))
  guard let result = context?.makeImage() else { throw Failure("the screenshot could not be scaled") }
  return result
}

@available(macOS 14.0, *)
func captureWithKit(_ display: CGDirectDisplayID, size: CGSize, without hidden: [CGWindowID]) -> CGImage? {
  let listing = Delivery<SCShareableContent>()
  SCShareableContent.getExcludingDesktopWindows(false, onScreenWindowsOnly: true) { content, _ in
    listing.deliver(content)
  }
  guard let content = listing.take(withinMs: 4000),
    let screen = content.displays.first(where: { $0.displayID == display })
  else { return nil }

  let filter = SCContentFilter(display: screen, excludingWindows: content.windows.filter { hidden.contains($0.windowID) })
  let configuration = SCStreamConfiguration()
  configuration.width = Int(size.width)
  configuration.height = Int(size.height)
  let picture = Delivery<CGImage>()
  SCScreenshotManager.captureImage(contentFilter: filter, configuration: configuration) { image, _ in
    picture.deliver(image)
  }
  return picture.take(withinMs: 4000)
}

/// For systems before macOS 14. The command can leave no window out.
func captureWithCommand(_ display: CGDirectDisplayID) throws -> CGImage {
  let file = FileManager.default.temporaryDirectory.appendingPathComponent("nuvro-\(UUID().uuidString).png")
  defer { try? FileManager.default.removeItem(at: file) }
  let frame = CGDisplayBounds(display)
  let region = [frame.minX, frame.minY, frame.width, frame.height].map { String(Int($0)) }.joined(separator: ",")
  let command = try Process.run(
    URL(fileURLWithPath: "/usr/sbin/screencapture"), arguments: ["-x", "-t", "png", "-R" + region, file.path])
  command.waitUntilExit()
  guard let data = try? Data(contentsOf: file), let source = CGImageSourceCreateWithData(data as CFData, nil),
    let image = CGImageSourceCreateImageAtIndex(source, 0, nil)
  else { throw Failure("the screen could not be captured") }
  return image
}

func capture(_ display: CGDirectDisplayID, _ options: Fields) throws -> CGImage {
  let size = fitted(pixelSize(of: display), longSide: options.number("max_long_side") ?? 1280)
  let hidden = (options["exclude_window_ids"] as? [NSNumber] ?? []).map { $0.uint32Value }
  if #available(macOS 14.0, *), let image = captureWithKit(display, size: size, without: hidden) { return image }
  return try drawn(captureWithCommand(display), size: size)
}

/// Compared as thumbnails, in which a blinking caret is lost.
func lookAlike(_ one: CGImage, _ other: CGImage) -> Bool {
  func thumbnail(_ image: CGImage) -> Data? {
    guard let data = (try? drawn(image, size: CGSize(width: 64, height: 40)))?.dataProvider?.data else { return nil }
    return data as Data
  }
  guard let first = thumbnail(one), let second = thumbnail(other) else { return true }
  return zip(first, second).allSatisfy { abs(Int($0.0) - Int($0.1)) <= 24 }
}

/// Gives up quality first and size after it, until the picture fits its cap.
func encode(_ original: CGImage, _ options: Fields) throws -> Fields {
  let cap = Int(options.number("max_base64_bytes") ?? 256_000)
  var quality = options.number("quality") ?? 0.7
  var image = original
  while image.width >= 16 {
    let jpeg = NSBitmapImageRep(cgImage: image).representation(using: .jpeg, properties: [.compressionFactor: quality])
    guard let text = jpeg?.base64EncodedString() else { break }
    if text.utf8.count <= cap {
      return ["data": text, "media_type": "image/jpeg", "width": image.width, "height": image.height]
    }
    if quality > 0.35 {
      quality -= 0.1
    } else {
      let size = CGSize(width: image.width, height: image.height)
      image = try drawn(original, size: fitted(size, longSide: Double(max(image.width, image.height)) * 0.85))
    }
  }
  throw Failure("the screenshot could not be encoded")
}

func describeScreen(_ display: CGDirectDisplayID) -> Fields {
  let place = pointer()
  var reply: Fields = ["display": describeDisplay(display), "cursor": ["x": Double(place.x), "y": Double(place.y)]]
  if let pid = frontmostPid() { reply["frontmost"] = describeApp(pid) }
  return reply
}

func screenAfter(_ request: Fields) throws -> Fields {
  rest(ms: request.number("settle_ms") ?? 0)
  let options = request["capture"] as? Fields ?? [:]
  let end = Date(timeIntervalSinceNow: (request.number("still_ms") ?? 0) / 1000)
  var display = displayOfInterest()
  var image = try capture(display, options)
  while Date() < end {
    rest(ms: 150)
    let before = image
    display = displayOfInterest()
    image = try capture(display, options)
    if lookAlike(before, image) { break }
  }
  var reply = describeScreen(display)
  reply["screenshot"] = try encode(image, options)
  return reply
}

// MARK: Pointer

/// Keys that the person holds down don't count for what is posted here.
func post(_ event: CGEvent?, flags: CGEventFlags = [], restMs: Double) {
  event?.flags = flags
  event?.post(tap: .cghidEventTap)
  rest(ms: restMs)
}

func mouse(_ type: CGEventType, at point: CGPoint, button: CGMouseButton = .left, clicks: Int64 = 1) {
  let event = CGEvent(mouseEventSource: nil, mouseType: type, mouseCursorPosition: point, mouseButton: button)
  event?.setIntegerValueField(.mouseEventClickState, value: clicks)
  post(event, restMs: 20)
}

/// Goes to the request's point. If its display has gone or moved, the point would lie on something else.
@discardableResult
func movePointer(_ request: Fields) throws -> CGPoint {
  let point = try request.point()
  if let id = request["display_id"] as? NSNumber, !CGDisplayBounds(id.uint32Value).contains(point) {
    throw Failure("the displays have changed; take a new screenshot")
  }
  mouse(.mouseMoved, at: point, clicks: 0)
  return point
}

func click(at point: CGPoint, button: CGMouseButton = .left, times: Int64 = 1) {
  for count in 1...times {
    mouse(button == .right ? .rightMouseDown : .leftMouseDown, at: point, button: button, clicks: count)
    mouse(button == .right ? .rightMouseUp : .leftMouseUp, at: point, button: button, clicks: count)
  }
}

/// In steps, because apps begin a drag only when they have seen the pointer travel.
func drag(from start: CGPoint, to end: CGPoint) {
  mouse(.leftMouseDown, at: start)
  rest(ms: 80)
  for step in 1...20 {
    let share = CGFloat(step) / 20
    let x = start.x + (end.x - start.x) * share
    let y = start.y + (end.y - start.y) * share
    mouse(.leftMouseDragged, at: CGPoint(x: x, y: y))
  }
  rest(ms: 80)
  mouse(.leftMouseUp, at: end)
}

/// A step is three lines, as a notch of a wheel.
func scroll(_ request: Fields) throws {
  if request["x"] != nil { try movePointer(request) }
  let (dx, dy) = (Int32(request.number("dx") ?? 0), Int32(request.number("dy") ?? 0))
  for _ in 0..<max(abs(dx), abs(dy)) {
    let event = CGEvent(
      scrollWheelEvent2Source: nil, units: .line, wheelCount: 2, wheel1: dy.signum() * 3, wheel2: dx.signum() * 3, wheel3: 0)
    post(event, restMs: 15)
  }
}

// MARK: Keyboard

enum Keys {
  static let named: [String: Int] = [
    "return": kVK_Return, "tab": kVK_Tab, "space": kVK_Space, "delete": kVK_Delete, "escape": kVK_Escape,
    "home": kVK_Home, "end": kVK_End, "pageup": kVK_PageUp, "pagedown": kVK_PageDown, "forwarddelete": kVK_ForwardDelete,
    "left": kVK_LeftArrow, "right": kVK_RightArrow, "up": kVK_UpArrow, "down": kVK_DownArrow,
    "f1": kVK_F1, "f2": kVK_F2, "f3": kVK_F3, "f4": kVK_F4, "f5": kVK_F5, "f6": kVK_F6,
    "f7": kVK_F7, "f8": kVK_F8, "f9": kVK_F9, "f10": kVK_F10, "f11": kVK_F11, "f12": kVK_F12,
  ]

  static let modifiers: [String: CGEventFlags] = [
    "cmd": .maskCommand, "shift": .maskShift, "alt": .maskAlternate, "ctrl": .maskControl, "fn": .maskSecondaryFn,
  ]
}

/// The key that bears the character in the person's own layout, and whether it needs Shift there. By its place alone,
/// cmd+a would quit an app on a French keyboard.
func findKey(bearing character: String) -> (code: Int, needsShift: Bool)? {
  guard let source = TISCopyCurrentASCIICapableKeyboardLayoutInputSource()?.takeRetainedValue(),
    let property = TISGetInputSourceProperty(source, kTISPropertyUnicodeKeyLayoutData)
  else { return nil }
  let layout = Unmanaged<CFData>.fromOpaque(property).takeUnretainedValue() as Data

  func printed(on code: Int, shifted: Bool) -> String {
    var deadKeys: UInt32 = 0
    var length = 0
    var units = [UniChar](repeating: 0, count: 4)
    layout.withUnsafeBytes { (bytes: UnsafeRawBufferPointer) -> Void in
      _ = UCKeyTranslate(
        bytes.bindMemory(to: UCKeyboardLayout.self).baseAddress, UInt16(code), UInt16(kUCKeyActionDisplay),
        shifted ? UInt32(shiftKey >> 8) : 0, UInt32(LMGetKbdType()), OptionBits(kUCKeyTranslateNoDeadKeysMask),
        &deadKeys, 4, &length, &units)
    }
    return String(utf16CodeUnits: units, count: length)
  }

  for shifted in [false, true] {
    // The keys beyond are the keypad's.
    for code in 0...kVK_ANSI_Grave where printed(on: code, shifted: shifted) == character { return (code, shifted) }
  }
  return nil
}

/// Asked before every stroke: a Tab in the text can lead into a password field.
func strike(_ code: Int, flags: CGEventFlags = [], text: [UniChar] = []) throws {
  if IsSecureEventInputEnabled() { throw Failure("secure_input") }
  for isDown in [true, false] {
    let event = CGEvent(keyboardEventSource: nil, virtualKey: CGKeyCode(code), keyDown: isDown)
    if !text.isEmpty { event?.keyboardSetUnicodeString(stringLength: text.count, unicodeString: text) }
    // Arrows and function keys come with flags of their own, without which the system's shortcuts miss them.
    let own = event?.flags.intersection([.maskSecondaryFn, .maskNumericPad]) ?? []
    post(event, flags: flags.union(own), restMs: 1.5)
  }
}

func press(_ combo: String) throws {
  var parts = combo.components(separatedBy: "+")
  let key = parts.removeLast()
  var flags: CGEventFlags = []
  for part in parts {
    guard let flag = Keys.modifiers[part] else { throw Failure("unknown modifier: \(part)") }
    flags.insert(flag)
  }
  if let code = Keys.named[key] { return try strike(code, flags: flags) }
  guard let found = findKey(bearing: key) else { throw Failure("this keyboard has no key: \(key)") }
  try strike(found.code, flags: found.needsShift ? flags.union(.maskShift) : flags)
}

/// Only into the app that was in front at the beginning: that one was agreed to.
func typeText(_ text: String) throws {
  let target = frontmostPid()
  for character in text {
    if frontmostPid() != target { throw Failure("another app came to the front, so the rest was not typed") }
    if character.isNewline || character == "\t" {
      try strike(character == "\t" ? kVK_Tab : kVK_Return)
      // The focus may move.
      rest(ms: 30)
    } else {
      try strike(0, text: Array(String(character).utf16))
    }
  }
}

// MARK: Requests

func perform(_ op: String, _ request: Fields) throws {
  switch op {
  case "move": try movePointer(request)
  case "click": try click(at: movePointer(request))
  case "double_click": try click(at: movePointer(request), times: 2)
  case "right_click": try click(at: movePointer(request), button: .right)
  case "drag": try drag(from: movePointer(request), to: request.point("to_"))
  case "scroll": try scroll(request)
  case "type": try typeText(request.text("text"))
  case "key": try press(request.text("keys"))
  case "open_app": try openApp(at: findApp(request.text("app")))
  default: throw Failure("unknown op: \(op)")
  }
}

func answer(_ request: Fields) throws -> Fields {
  let op = try request.text("op")
  switch op {
  case "request_screen_access":
    return ["granted": CGRequestScreenCaptureAccess()]
  case "resolve_app":
    return ["app": describeApp(at: try findApp(request.text("app")))]
  case "activate":
    guard let pid = request["pid"] as? NSNumber else { throw Failure("pid is missing") }
    activate(pid.int32Value)
    return [:]
  case "probe":
    var reply = describeScreen(displayOfInterest())
    reply["secure_input"] = IsSecureEventInputEnabled()
    // A scroll without a point goes to what is under the pointer.
    if let pid = pidUnder((try? request.point()) ?? pointer()) { reply["app_at"] = describeApp(pid) }
    return reply
  default:
    guard CGPreflightScreenCaptureAccess() else { throw Failure("screen_recording_denied") }
    if op != "screenshot" && op != "cursor_position" {
      guard AXIsProcessTrusted() else { throw Failure("accessibility_denied") }
      try perform(op, request)
    }
    return try screenAfter(request)
  }
}

func serve() -> Fields {
  do {
    let input = FileHandle.standardInput.readDataToEndOfFile()
    guard let request = try JSONSerialization.jsonObject(with: input) as? Fields else { throw Failure("no request") }
    var reply = try answer(request)
    reply["ok"] = true
    return reply
  } catch {
    return ["ok": false, "error": (error as? Failure)?.reason ?? error.localizedDescription]
  }
}

// Ends it even when the application that would kill it has gone.
alarm(31)
// Connects to the window server, which capturing needs, without an icon in the Dock.
_ = NSApplication.shared.setActivationPolicy(.prohibited)
// An app that hangs must not hold up the answer.
_ = AXUIElementSetMessagingTimeout(AXUIElementCreateSystemWide(), 1)

let printedReply = try JSONSerialization.data(withJSONObject: serve(), options: [.withoutEscapingSlashes])
FileHandle.standardOutput.write(printedReply + Data("\n".utf8))
