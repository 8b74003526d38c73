"""What the application starts."""
from server import serve

serve()
